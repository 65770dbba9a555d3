#pragma once

#include "Picture.h"

#include <filesystem>
#include <stop_token>

// The picture that a document of Affinity, Acorn, Clip Studio Paint or Pixelmator Pro holds of itself, since
// only its program can draw it. None for anything else. A header lacks the pixels.
std::shared_ptr<Picture> filePreview(
    const std::filesystem::path &document, const std::stop_token &stop, bool headerOnly = false);
