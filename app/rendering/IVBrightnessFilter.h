#pragma once

#include "PixelFilter.h"
#include "SampledCurve.h"

// In linear light: contrast and brightness bend the luminance, then saturation moves colours away from or
// towards the grey that looks as bright.
class IVBrightnessFilter : public PixelFilter {
public:
    IVBrightnessFilter(double brightness, double saturation, double contrast);
    void apply(PixelSpan &pixels) const override;

private:
    void saturate(PixelSpan &pixels) const;

    const bool m_bends;
    const SampledCurve m_curve;
    const float m_saturation;
};
