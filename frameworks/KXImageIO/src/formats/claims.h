#pragma once

#include "IOStream.h"
#include "KXRect.h"

#include <cstdint>

// What a file may claim where IOStream::checkMemory, whose measure is Deflate, doesn't fit.

namespace KXImageIO {

// For codecs in which a calm area costs next to nothing, however deep its samples are. Throws when the file
// is too small for so many pixels.
void checkPixels(const IOStream &stream, uint64_t width, uint64_t height);

// Whether all frames together may take so many bytes. A frame that changes little is stored in very few.
bool mayHoldFrames(const IOStream &stream, uint64_t bytes);

// Whether the layers of a picture may take so many bytes of memory and disk. A larger one is shown from a
// reduced copy.
bool mayHoldLayers(const IOStream &stream, uint64_t bytes);

// A picture is shown without such parts of its metadata as are larger.
constexpr int64_t largestMetadata = 64 << 20;

} // namespace KXImageIO
