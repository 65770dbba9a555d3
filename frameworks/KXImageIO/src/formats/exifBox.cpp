#include "exifBox.h"

#include "ByteCursor.h"

namespace KXImageIO {

std::span<const uint8_t> exifInBox(std::span<const uint8_t> box)
{
    constexpr int offsetBytes = 4;
    if (box.size() < offsetBytes)
        return {};
    const uint64_t offset = ByteCursor(box).takeBigEndian(offsetBytes);
    const auto rest = box.subspan(offsetBytes);
    // Where the offset leads to no byte order, the block may still follow at once.
    const bool leadsToBlock = offset + 1 < rest.size() && rest[offset] == rest[offset + 1]
        && (rest[offset] == 'I' || rest[offset] == 'M');
    return leadsToBlock ? rest.subspan(offset) : rest;
}

} // namespace KXImageIO
