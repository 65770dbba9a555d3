#pragma once

#include "IOStream.h"
#include "Metadata.h"

namespace KXImageIO {

// Exif, XMP, IPTC and comments of a PNG file, before or behind its pixels, which are passed over. Of several
// comments the last one stays.
void readPNGMetadata(IOStream &stream, Metadata &metadata);

} // namespace KXImageIO
