#pragma once

#include "IVImageStandardFilters.h"
#include "SampledCurve.h"
#include "TintSmoothing.h"

struct PixelSpan;

// On sRGB-coded colours: changes hue, saturation and lightness of each family of colours. Between the hues of
// two families their changes blend. Which of them a pixel belongs to, its neighbours have a say in: with the
// noise of a camera, one part of a cheek is red and the next one orange, and a darker red would leave it
// blotchy.
class IVSelectiveColorFilter {
public:
    // The scale is that of the output.
    IVSelectiveColorFilter(const IVImageStandardFilters &settings, double scale);

    // How many pixels around an area have a say in it.
    int margin() const { return m_smoothing.margin(); }
    void apply(Pixel *pixels, QSize size) const;

private:
    void change(PixelSpan &pixels, const float *redTints, const float *blueTints) const;

    const TintSmoothing m_smoothing;
    // Over the hue, from 0 to 1.
    const SampledCurve m_hueOffset;
    const SampledCurve m_saturationFactor;
    const SampledCurve m_lightnessFactor;
};
