#pragma once

#include "ActionRouter.h"
#include "IVUndoManager.h"
#include "ImageSorting.h"
#include "KXFileOperation.h"
#include "ProgramUpToFolders.h"
#include "StrayTyping.h"

struct ProgramUpToCommands : ProgramUpToFolders {
    ImageSorting sorting;
    ActionRouter actions;
    StrayTyping strayTyping;
    IVUndoManager undo;
    KXFileOperation fileTasks;
};
