#pragma once

#include "Picture.h"

#include <filesystem>

// Documents of other programs that nobody else can draw.
bool hasFilePreview(const std::filesystem::path &file);
// The picture that the desktop made of such a file. None when there is no current one.
std::shared_ptr<Picture> filePreview(const std::filesystem::path &file);
