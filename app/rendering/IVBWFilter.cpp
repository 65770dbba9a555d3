#include "IVBWFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

IVBWFilter::IVBWFilter(double red, double green, double blue)
    : m_red(float(red / 100))
    , m_green(float(green / 100))
    , m_blue(float(blue / 100))
{
}

WIDE_VECTORS void IVBWFilter::apply(PixelSpan &pixels) const
{
    for (int i = 0; i < pixels.count; ++i) {
        const float grey = m_red * pixels.red[i] + m_green * pixels.green[i] + m_blue * pixels.blue[i];
        pixels.red[i] = pixels.green[i] = pixels.blue[i] = grey;
    }
}
