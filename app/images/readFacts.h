#pragma once

#include "FileCrew.h"
#include "IVImage.h"

// Reads the facts of many images with all processors, for workers that sort, search or map them. Answers
// those that were read in about that time, in their order.
ImageList readFacts(
    const ImageList &images, FileCrew &crew, std::chrono::milliseconds time, const std::stop_token &stop);
