#pragma once

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "ImageManager.h"
#include "VolumeTable.h"
#include "support.h"

#include <set>

// What folders need to live.
class FoldersTest : public testing::Test {
protected:
    void makeFiles(const std::vector<std::string> &names) const
    {
        for (const std::string &name : names) {
            std::filesystem::create_directories((folder / name).parent_path());
            writeFile(folder / name, name);
        }
    }

    void run(const std::string &command) const
    {
        output("cd " + quoted(folder.path()) + " && bash -c " + quoted(command));
    }

    static std::vector<std::string> names(const ImageList &images)
    {
        std::vector<std::string> names;
        for (const auto &image : images)
            names.push_back(image->path().filename());
        return names;
    }

    TempFolder folder;
    Settings settings{""};
    BrowserPrefs browserPrefs;
    DisplayPrefs displayPrefs;
    IVEditingManager edits;
    ImageManager images;
    VolumeTable volumes;
    IVDirectoryRoot root;
};
