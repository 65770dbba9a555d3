#pragma once

#include "ProgramUpToCommands.h"
#include "ThumbnailManager.h"
#include "programFolders.h"

struct ProgramUpToThumbnails : ProgramUpToCommands {
    ThumbnailManager thumbnails{programFolders::cache() / "thumbs.db"};
};
