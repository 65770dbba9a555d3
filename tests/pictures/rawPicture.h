#pragma once

#include <filesystem>

// A camera-raw file of 120 x 80 pixels whose left half is red and whose right half is blue. It was taken with
// the camera turned (orientation 6). Its preview, if it has one, is green all over.
void writeRawPicture(const std::filesystem::path &path, bool hasPreview = true);
