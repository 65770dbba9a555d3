#pragma once

#include "KXRect.h"

#include <filesystem>

// A camera-raw file of 120 x 80 pixels whose left half is red and whose right half is blue. It was taken with
// the camera turned (orientation 6). Its preview, unless its size is empty, is green all over.
void writeRawPicture(const std::filesystem::path &path, KXImageIO::KXSize preview = {120, 80});
