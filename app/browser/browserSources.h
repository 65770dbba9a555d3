#pragma once

#include "IVDirectory.h"

class BrowserWindowController;
class IVCamera;

// What a browser does about cameras, smart folders and photo libraries.

// The camera that is shown, if any.
std::shared_ptr<IVCamera> cameraOf(const IVDirectory::DirectoryList &directories);
// A camera is shown alone: it takes the place of the others when it joins them, and leaves when they join it.
// A smart folder takes their place, too, but folders may join it.
IVDirectory::DirectoryList withSourceAlone(
    IVDirectory::DirectoryList chosen, const IVDirectory::DirectoryList &shown);
// Asks first.
void deleteFromCamera(IVCamera &camera, const ImageList &images, QWidget *window);

void addLibraryCommands(BrowserWindowController &browser);
