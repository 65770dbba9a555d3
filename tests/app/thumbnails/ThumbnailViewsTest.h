#pragma once

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "IVObjectsController.h"
#include "IVUndoManager.h"
#include "ImageManager.h"
#include "KXFileOperation.h"
#include "ThumbnailManager.h"
#include "VolumeTable.h"
#include "support.h"

// A folder of pictures, each in one colour, and what views of thumbnails need to live.
class ThumbnailViewsTest : public testing::Test {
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

    TempFolder folder;
    TempFolder data;
    Settings settings{""};
    BrowserPrefs browser;
    DisplayPrefs display;
    FontsAndColorsPrefs theme;
    VolumeTable volumes;
    IVEditingManager edits;
    ImageManager images;
    IVDirectoryRoot root;
    IVUndoManager undo;
    KXFileOperation fileTasks;
    ThumbnailManager thumbnails{data / "thumbs.db"};
    IVObjectsController controller;
};
