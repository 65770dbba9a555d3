#pragma once

#include "IVDirectoryRoot.h"
#include "ProgramUpToImages.h"

struct ProgramUpToFolders : ProgramUpToImages {
    IVDirectoryRoot root;
};
