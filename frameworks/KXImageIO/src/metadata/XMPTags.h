#pragma once

#include "TagCoder.h"

#include <vector>

#include <exiv2/xmp_exiv2.hpp>

namespace KXImageIO {

// The fields of EXIF and IPTC as XMP tells them, the rating, and some that only XMP has.
std::vector<ModelTag> tagsOf(Exiv2::XmpData xmp);

} // namespace KXImageIO
