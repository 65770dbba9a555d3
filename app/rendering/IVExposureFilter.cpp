#include "IVExposureFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>
#include <cmath>

IVExposureFilter::IVExposureFilter(double stops)
    : m_factor(float(std::exp2(stops)))
{
}

WIDE_VECTORS void IVExposureFilter::apply(PixelSpan &pixels) const
{
    for (float *plane : pixels.colors()) {
        for (int i = 0; i < pixels.count; ++i)
            plane[i] = std::clamp(plane[i] * m_factor, 0.0f, 1.0f);
    }
}
