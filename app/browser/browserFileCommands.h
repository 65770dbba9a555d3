#pragma once

#include "fileCommands.h"

class BrowserWindowController;

// "cut", "paste", "moveToTrash", "newFolder" and "newFolderWithSelection". A new folder goes to the function,
// which lets the user name it.
void addFileCommands(
    BrowserWindowController &browser, const std::function<void(const std::filesystem::path &)> &nameFolder);

// Folders are opened, files come into the folder shown.
void dropOnThumbnails(
    BrowserWindowController &browser, const fileCommands::Paths &files, Qt::DropAction action);
// Files are moved only within their volume.
void dropOnFolder(
    const fileCommands::Paths &files, const std::filesystem::path &folder, Qt::DropAction action);
