#include "IVVignetteFilter.h"

#include "PixelSpan.h"
#include "smoothStep.h"
#include "wideVectors.h"

#include <cmath>

IVVignetteFilter::IVVignetteFilter(double amount, double radius, double feather, QSizeF picture)
    : m_strength(float(amount / 100))
    , m_end(float((100 - radius) / 100 + 0.65))
    // Without feather the edge is hard, but not of no width at all.
    , m_start(m_end - std::max(float(feather / 100), 1e-4f))
    , m_half(picture / 2)
{
}

WIDE_VECTORS void IVVignetteFilter::apply(PixelSpan &pixels) const
{
    const float y = float((pixels.y + 0.5) / m_half.height() - 1);
    const float step = float(1 / m_half.width());
    for (int i = 0; i < pixels.count; ++i) {
        const float x = (float(pixels.x + i) + 0.5f) * step - 1;
        const float kept = 1 - smoothStep(m_start, m_end, std::sqrt(x * x + y * y)) * m_strength;
        pixels.red[i] *= kept;
        pixels.green[i] *= kept;
        pixels.blue[i] *= kept;
    }
}
