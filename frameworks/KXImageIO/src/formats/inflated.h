#pragma once

#include <string>
#include <string_view>

namespace KXImageIO {

// What the bytes, packed as zlib or gzip do, unpack to: as far as they are sound, and no more than the most.
std::string inflated(std::string_view packed, size_t most);

} // namespace KXImageIO
