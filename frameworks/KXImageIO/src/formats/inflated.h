#pragma once

#include <string>
#include <string_view>

namespace KXImageIO {

// What the bytes, packed as zlib or gzip do, unpack to: as far as they are sound, and no more than the most.
std::string inflated(std::string_view packed, size_t most);

// The text of a file that may be packed.
std::string unpacked(std::string_view file, size_t most);

} // namespace KXImageIO
