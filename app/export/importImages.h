#pragma once

#include "BatchProcessorImportOperation.h"

// Queues the task that brings the images of a camera, or files, to the processor's folder, as a step of undo.
// At its end, and at that of its undo, whoever wants to know is told what has arrived.
void importImages(const ImageList &images, const BatchProcessor &processor,
    const std::function<void(const BatchProcessorImportOperation::Result &)> &ended = {});
