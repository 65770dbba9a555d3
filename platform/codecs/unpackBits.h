#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

// Fills what it can of a row. Damaged runs end where the row does.
inline void unpackBits(std::span<const uint8_t> packed, std::span<uint8_t> row)
{
    while (!packed.empty() && !row.empty()) {
        const int code = int8_t(packed[0]);
        packed = packed.subspan(1);
        if (code >= 0) {
            const size_t count = std::min({size_t(code) + 1, packed.size(), row.size()});
            std::ranges::copy(packed.first(count), row.begin());
            packed = packed.subspan(count);
            row = row.subspan(count);
        } else if (code > -128 && !packed.empty()) {
            const size_t count = std::min(size_t(1 - code), row.size());
            std::ranges::fill(row.first(count), packed[0]);
            packed = packed.subspan(1);
            row = row.subspan(count);
        }
    }
}
