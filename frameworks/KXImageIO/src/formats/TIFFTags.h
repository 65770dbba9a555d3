#pragma once

#include <cstdint>
#include <vector>

#include <tiffio.h>

namespace KXImageIO {

class IOStream;

// The tags of the present page as an old TIFF file of its own, without pixels. Readers of metadata know only
// the first page, and no big files. Maker notes are left out: they don't survive a move.
std::vector<uint8_t> copyTIFFTags(TIFF *tiff, IOStream &stream);

} // namespace KXImageIO
