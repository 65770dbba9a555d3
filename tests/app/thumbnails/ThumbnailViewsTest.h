#pragma once

#include "IVObjectsController.h"
#include "ProgramUpToThumbnails.h"
#include "support.h"

// A folder of pictures, each in one colour, and what views of thumbnails need to live.
class ThumbnailViewsTest : public TestWithFolder, protected ProgramUpToThumbnails {
protected:
    static constexpr const char *colors[] = {"red", "lime", "blue", "yellow", "cyan", "magenta", "black"};

    ThumbnailViewsTest()
    {
        for (const std::string color : colors)
            output("convert -size 300x200 xc:" + color + " " + quoted(folder / (color + ".png")));
        controller.setDirectories({root.directoryAtPath(folder.path())});
        EXPECT_TRUE(waitFor([&] { return controller.numberOfVisibleImages() == 7; }));
    }

    // In their order by name: black, blue, cyan, lime, magenta, red, yellow.
    std::shared_ptr<IVImage> image(const std::string &name)
    {
        for (const auto &image : controller.allImages()) {
            if (image->path().stem() == name)
                return image;
        }
        return nullptr;
    }

    std::vector<std::string> selected() const
    {
        std::vector<std::string> names;
        for (const auto &image : controller.selectedImages())
            names.push_back(image->path().stem());
        return names;
    }

    std::string listing() const { return output("ls " + quoted(folder.path())); }

    IVObjectsController controller;
};
