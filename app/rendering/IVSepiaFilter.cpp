#include "IVSepiaFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>

IVSepiaFilter::IVSepiaFilter(double intensity)
    : m_intensity(float(intensity))
{
}

WIDE_VECTORS void IVSepiaFilter::apply(PixelSpan &pixels) const
{
    const auto mixed = [this](float color, float brown) {
        return color + (std::min(brown, 1.0f) - color) * m_intensity;
    };
    for (int i = 0; i < pixels.count; ++i) {
        const float r = pixels.red[i];
        const float g = pixels.green[i];
        const float b = pixels.blue[i];
        const float grey = 0.299f * r + 0.587f * g + 0.114f * b;
        pixels.red[i] = mixed(r, 1.25f * grey);
        pixels.green[i] = mixed(g, 1.08f * grey);
        pixels.blue[i] = mixed(b, 0.82f * grey);
    }
}
