#include "IVVibranceFilter.h"

#include "rootYIQ.h"
#include "wideVectors.h"

namespace {

bool isSkin(const RootYIQ &color)
{
    const float reach = color.q > 0 ? color.q - color.i : color.i + color.q;
    return (color.i > 0) & (reach > 0.5f); // no branch
}

} // namespace

// At most half of the way to grey.
IVVibranceFilter::IVVibranceFilter(double vibrance)
    : m_factor(float(vibrance < 0 ? 1 + vibrance / 2 : 1 + vibrance))
{
}

WIDE_VECTORS void IVVibranceFilter::apply(PixelSpan &pixels) const
{
    const float change = m_factor;
    for (int i = 0; i < pixels.count; ++i) {
        const float r = pixels.red[i];
        const float g = pixels.green[i];
        const float b = pixels.blue[i];
        const float factor = isSkin(RootYIQ(r, g, b)) ? 1 : change;
        const float grey = 0.299f * r + 0.587f * g + 0.114f * b;
        pixels.red[i] = std::max(grey + (r - grey) * factor, 0.0f);
        pixels.green[i] = std::max(grey + (g - grey) * factor, 0.0f);
        pixels.blue[i] = std::max(grey + (b - grey) * factor, 0.0f);
    }
}
