#include "claims.h"

#include <algorithm>

namespace KXImageIO {

void checkPixels(const IOStream &stream, uint64_t width, uint64_t height)
{
    constexpr uint64_t costOfPixel = 8;
    constexpr uint64_t beyondAnyFile = uint64_t(1) << 30;
    stream.checkMemory(std::min(width, beyondAnyFile) * std::min(height, beyondAnyFile) * costOfPixel);
}

bool mayHoldFrames(const IOStream &stream, uint64_t bytes)
{
    constexpr uint64_t alwaysAllowed = uint64_t(2) << 30;
    constexpr uint64_t bestRatio = 4096;
    return bytes <= alwaysAllowed || bytes / bestRatio <= uint64_t(stream.size());
}

} // namespace KXImageIO
