#include "inflated.h"

#include "Handle.h"

#include <algorithm>
#include <new>

#include <zlib.h>

namespace KXImageIO {

std::string inflated(std::string_view packed, size_t most)
{
    constexpr int zlibOrGzip = MAX_WBITS + 32;
    z_stream zlib{};
    if (inflateInit2(&zlib, zlibOrGzip) != Z_OK)
        throw std::bad_alloc();
    const Handle<z_stream, inflateEnd> end(&zlib);
    zlib.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.data()));
    zlib.avail_in = uInt(packed.size());
    std::string bytes;
    for (int result = Z_OK; result == Z_OK && bytes.size() < most;) {
        char piece[16384];
        const size_t wanted = std::min(sizeof piece, most - bytes.size());
        zlib.next_out = reinterpret_cast<Bytef *>(piece);
        zlib.avail_out = uInt(wanted);
        result = inflate(&zlib, Z_NO_FLUSH);
        bytes.append(piece, wanted - zlib.avail_out);
    }
    return bytes;
}

std::string unpacked(std::string_view file, size_t most)
{
    return file.starts_with("\x1F\x8B") ? inflated(file, most) : std::string(file.substr(0, most));
}

} // namespace KXImageIO
