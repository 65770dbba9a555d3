#include "FilenamePresetsWindowController.h"

#include "FilenamePresetsViewController.h"
#include "text.h"

FilenamePresetsWindowController::FilenamePresetsWindowController(QWidget *parent)
    : PresetsWindowController(text("File Name Presets"), new FilenamePresetsController,
        new FilenamePresetsViewController(FilenamePresetsViewController::OfFiles), parent)
{
}

FolderPresetsWindowController::FolderPresetsWindowController(QWidget *parent)
    : PresetsWindowController(text("Folder Presets"), new FolderPresetsController,
        new FilenamePresetsViewController(FilenamePresetsViewController::OfFolders), parent)
{
}
