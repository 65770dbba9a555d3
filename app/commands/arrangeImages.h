#pragma once

#include "IVImage.h"

class IVObjectsController;

// Puts images of a list before the one at an index. Its order is the manual one then. One step of undo.
void arrangeImages(IVObjectsController &list, const ImageList &images, int index);
