#pragma once

#include <cstdint>
#include <memory>

#include <tiffio.h>

namespace KXImageIO {

class IOStream;

struct TIFFCloser {
    void operator()(TIFF *tiff) const { TIFFClose(tiff); }
};
using TIFFHandle = std::unique_ptr<TIFF, TIFFCloser>;

// libtiff over a stream, which must outlive the handle. Empty when the stream holds no TIFF file.
TIFFHandle openTIFF(IOStream &stream);

// libtiff would read all tags of a page, so it finds nothing in those of the first page that are too large to
// be of use, and none of the layers that Photoshop keeps in one, often gigabytes.
struct TagsPassedOver {
    bool hasLayers = false;
    int64_t bytes = 0; // of all together
};
const TagsPassedOver &tagsPassedOver(TIFF *tiff);

// The value of a tag that holds one number. A missing one has the format's default, or else the fallback.
template <typename T> T tiffField(TIFF *tiff, uint32_t tag, T fallback)
{
    T value = fallback;
    return TIFFGetFieldDefaulted(tiff, tag, &value) ? value : fallback;
}

} // namespace KXImageIO
