#pragma once

#include "SampledCurve.h"

struct PixelSpan;

// In linear light: contrast and brightness bend the luminance, then saturation moves colours away from or
// towards the grey that looks as bright.
class IVBrightnessFilter {
public:
    IVBrightnessFilter(double brightness, double saturation, double contrast);
    void apply(PixelSpan &pixels) const;

private:
    void saturate(PixelSpan &pixels) const;

    const bool m_bends;
    const SampledCurve m_curve;
    const float m_saturation;
};
