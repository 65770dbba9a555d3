#pragma once

#include <cstdint>
#include <span>
#include <stop_token>
#include <vector>

namespace KXImageIO {

// The indices that the codes of a GIF stand for: so many, or fewer where the codes end or are damaged. It is
// not left to giflib or Qt, which spell out each string byte by byte.
std::vector<uint8_t> unpackLZW(
    std::span<const uint8_t> codes, int indexBits, size_t count, const std::stop_token &stop);

} // namespace KXImageIO
