#pragma once

#include "AppInstance.h"

#include <filesystem>

// How files and folders come into a window, wherever they are from.
namespace opening {

// What the program was started with, or a later start of it: folders go to the browser, files to a viewer.
// Without any, the last window comes to the front, or a browser opens.
void receive(const AppInstance::Message &message);

// False when nothing was opened.
bool openFileOrDirectory(const std::filesystem::path &path);
// Asks for a file or folder.
void open();
// Nothing gets in the way of a viewer in full screen.
bool canOpen();

void newBrowser(); // with the folders that the settings say
void newBrowserFromLastFolders();
void newEmptyBrowser();
// Opens a browser on the image of the viewer in front, unless there is one.
void browseViewedImage();

} // namespace opening
