#pragma once

#include "IVDirectory.h"

class BrowserWindowController;

// What a browser does about cameras, smart folders and photo libraries.

// A camera is shown alone: it takes the place of the others when it joins them, and leaves when they join it.
// A smart folder takes their place, too, but folders may join it.
IVDirectory::DirectoryList withSourceAlone(
    IVDirectory::DirectoryList chosen, const IVDirectory::DirectoryList &shown);

bool showsDevice(const IVDirectory::DirectoryList &directories);

void addLibraryCommands(BrowserWindowController &browser);
