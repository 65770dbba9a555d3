#pragma once

#include "IVDirectory.h"

class IVCamera;

// The camera that is shown, if any.
std::shared_ptr<IVCamera> cameraOf(const IVDirectory::DirectoryList &directories);
// Asks first.
void deleteFromCamera(IVCamera &camera, const ImageList &images, QWidget *window);
