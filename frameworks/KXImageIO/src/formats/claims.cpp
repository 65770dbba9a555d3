#include "claims.h"

#include "TileCache.h"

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
    // Enough for 200 frames of a full HD screen; a small file gets no more.
    constexpr uint64_t alwaysAllowed = 1600 << 20;
    constexpr int64_t smallFile = 1 << 20;
    constexpr uint64_t bestRatio = 4096;
    return bytes <= alwaysAllowed
        || (stream.size() >= smallFile && bytes / bestRatio <= uint64_t(stream.size()));
}

bool mayHoldLayers(const IOStream &stream, uint64_t bytes)
{
    // Calm drawings of some ten thousand pixels a side are common.
    constexpr uint64_t alwaysAllowed = uint64_t(2) << 30;
    constexpr uint64_t bestRatio = 64;
    return (bytes <= alwaysAllowed || bytes / bestRatio <= uint64_t(stream.size()))
        && TileCache::shared().hasRoomFor(bytes);
}

} // namespace KXImageIO
