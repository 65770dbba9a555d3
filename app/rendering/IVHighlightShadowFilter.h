#pragma once

#include "SampledCurve.h"

struct PixelSpan;

// In linear light: bends the ends of the luminance. Amounts run from -1 to 1.
class IVHighlightShadowFilter {
public:
    IVHighlightShadowFilter(double highlight, double shadow, double black, double white);
    void apply(PixelSpan &pixels) const;

private:
    const bool m_bends;
    const SampledCurve m_curve;
};
