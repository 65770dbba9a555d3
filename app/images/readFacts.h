#pragma once

#include "FileCrew.h"
#include "IVImage.h"

// These read many images with all processors, for workers that sort, search or map them. They answer those
// that were done in about that time, in their order. The work is told their numbers: see FileCrew.
ImageList workOn(const ImageList &images, FileCrew &crew, const FileCrew::Work &work,
    std::chrono::milliseconds time, const std::stop_token &stop);
ImageList readFacts(
    const ImageList &images, FileCrew &crew, std::chrono::milliseconds time, const std::stop_token &stop);
