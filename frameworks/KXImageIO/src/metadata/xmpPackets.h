#pragma once

#include <string>

#include <exiv2/exiv2.hpp>

namespace KXImageIO {

// The way to exiv2's parser of XMP, for any thread. Both throw when it fails.
Exiv2::XmpData decodeXMP(const std::string &packet);
std::string encodeXMP(const Exiv2::XmpData &xmp);

// Notes the addresses that all prefixes have before the first picture is read.
void noteKnownPrefixes();

} // namespace KXImageIO
