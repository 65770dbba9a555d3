#include "AnimationCanvas.h"

#include "Samples.h"

#include <algorithm>

namespace KXImageIO {

namespace {

template <typename Planes> void blendPixel(uint8_t *below, const uint8_t *above, Planes planes)
{
    const int colors = planes - 1;
    const int aboveWeight = 255 * above[colors];
    const int belowWeight = (255 - above[colors]) * below[colors];
    const int weight = aboveWeight + belowWeight;
    for (int i = 0; i < colors; ++i)
        below[i] = uint8_t((above[i] * aboveWeight + below[i] * belowWeight) / weight);
    below[colors] = uint8_t(weight / 255);
}

void blendRow(uint8_t *below, const uint8_t *above, int width, int planeCount)
{
    withPlanes(planeCount, [=](auto planes) mutable {
        for (int x = 0; x < width; ++x, below += planes, above += planes) {
            const uint8_t alpha = above[planes - 1];
            if (alpha == 255)
                std::copy_n(above, int(planes), below);
            else if (alpha > 0)
                blendPixel(below, above, planes);
        }
    });
}

} // namespace

AnimationCanvas::AnimationCanvas(KXSize size, int planes)
    : m_size(size)
    , m_planes(planes)
{
}

KXRect AnimationCanvas::changedBy(const KXRect &region) const
{
    if (m_dispose == Dispose::Keep)
        return region;
    const int x = std::min(region.x, m_region.x);
    const int y = std::min(region.y, m_region.y);
    return {x, y, std::max(region.x + region.width, m_region.x + m_region.width) - x,
        std::max(region.y + region.height, m_region.y + m_region.height) - y};
}

void AnimationCanvas::beginFrame(const KXRect &region, Dispose dispose)
{
    m_pixels.resize(rowBytes() * size_t(m_size.height));
    disposeOfFrame();
    m_region = region;
    m_dispose = dispose;
    m_before.clear();
    for (int y = 0; dispose == Dispose::Restore && y < region.height; ++y) {
        const uint8_t *row = pixelAt(region.x, region.y + y);
        m_before.insert(m_before.end(), row, row + region.width * m_planes);
    }
}

void AnimationCanvas::disposeOfFrame()
{
    const size_t bytes = size_t(m_region.width) * size_t(m_planes);
    for (int y = 0; m_dispose != Dispose::Keep && y < m_region.height; ++y) {
        uint8_t *row = pixelAt(m_region.x, m_region.y + y);
        if (m_dispose == Dispose::Clear)
            std::fill_n(row, bytes, uint8_t(0));
        else
            std::copy_n(m_before.data() + size_t(y) * bytes, bytes, row);
    }
}

void AnimationCanvas::draw(const uint8_t *pixels, bool blends)
{
    const size_t bytes = size_t(m_region.width) * size_t(m_planes);
    for (int y = 0; y < m_region.height; ++y, pixels += bytes) {
        uint8_t *row = pixelAt(m_region.x, m_region.y + y);
        if (blends)
            blendRow(row, pixels, m_region.width, m_planes);
        else
            std::copy_n(pixels, bytes, row);
    }
}

} // namespace KXImageIO
