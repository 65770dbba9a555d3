#include "unpackBits.h"

#include <algorithm>

void unpackBits(std::span<const uint8_t> packed, std::span<uint8_t> row, size_t unit)
{
    while (!packed.empty() && !row.empty()) {
        const int code = int8_t(packed[0]);
        packed = packed.subspan(1);
        if (code >= 0) {
            const size_t count = std::min({(size_t(code) + 1) * unit, packed.size(), row.size()});
            std::ranges::copy(packed.first(count), row.begin());
            packed = packed.subspan(count);
            row = row.subspan(count);
        } else if (code > -128 && packed.size() >= unit) {
            const size_t count = std::min(size_t(1 - code) * unit, row.size());
            for (size_t i = 0; i < count; ++i)
                row[i] = i < unit ? packed[i] : row[i - unit];
            packed = packed.subspan(unit);
            row = row.subspan(count);
        }
    }
}
