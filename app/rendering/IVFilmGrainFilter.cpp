#include "IVFilmGrainFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>
#include <cstdint>

namespace {

// From -1 to 1, as good as random for every grain, and always the same.
float grain(int x, int y)
{
    uint32_t bits = uint32_t(x) * 0x9e3779b1u + uint32_t(y) * 0x85ebca77u;
    bits = (bits ^ (bits >> 15)) * 0x2c1b3c6du;
    bits = (bits ^ (bits >> 12)) * 0x297a2d39u;
    return float(int32_t(bits ^ (bits >> 15))) * 0x1p-31f;
}

float mixed(float from, float to, float part)
{
    return from + (to - from) * part;
}

} // namespace

// Grains are one to three image pixels wide. Where several share an output pixel they even out.
IVFilmGrainFilter::IVFilmGrainFilter(double intensity, double size, double scale)
    : m_grainsPerPixel(float(1 / ((1 + 2 * size) * scale)))
    , m_strength(float(0.3 * intensity) / std::max(m_grainsPerPixel, 1.0f))
{
}

WIDE_VECTORS void IVFilmGrainFilter::apply(PixelSpan &pixels) const
{
    const float row = (float(pixels.y) + 0.5f) * m_grainsPerPixel;
    const int y = int(row);
    const float down = row - float(y);
    for (int i = 0; i < pixels.count; ++i) {
        const float column = (float(pixels.x + i) + 0.5f) * m_grainsPerPixel;
        const int x = int(column);
        const float across = column - float(x);
        const float above = mixed(grain(x, y), grain(x + 1, y), across);
        const float below = mixed(grain(x, y + 1), grain(x + 1, y + 1), across);
        const float change = mixed(above, below, down) * m_strength;
        pixels.red[i] += change;
        pixels.green[i] += change;
        pixels.blue[i] += change;
    }
}
