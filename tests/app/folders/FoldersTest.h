#pragma once

#include "ProgramUpToFolders.h"
#include "support.h"

class FoldersTest : public TestWithFolder, protected ProgramUpToFolders {
protected:
    static std::vector<std::string> names(const ImageList &images)
    {
        std::vector<std::string> names;
        for (const auto &image : images)
            names.push_back(image->path().filename());
        return names;
    }
};
