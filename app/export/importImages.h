#pragma once

#include "BatchProcessor.h"

// Queues the task that brings the images of a camera to the processor's folder.
void importImages(const ImageList &images, const BatchProcessor &processor);
