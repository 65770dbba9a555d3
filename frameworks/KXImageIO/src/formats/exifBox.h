#pragma once

#include <cstdint>
#include <span>

namespace KXImageIO {

// The Exif block in a box of HEIF or JPEG XL, which begins by telling how many bytes stand before the block.
std::span<const uint8_t> exifInBox(std::span<const uint8_t> box);

} // namespace KXImageIO
