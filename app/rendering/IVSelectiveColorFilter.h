#pragma once

#include "IVImageStandardFilters.h"
#include "SampledCurve.h"

struct PixelSpan;

// On sRGB-coded colours: changes hue, saturation and lightness of each family of colours. Between the hues of
// two families their changes blend.
class IVSelectiveColorFilter {
public:
    explicit IVSelectiveColorFilter(const IVImageStandardFilters &settings);
    void apply(PixelSpan &pixels) const;

private:
    // Over the hue, from 0 to 1.
    const SampledCurve m_hueOffset;
    const SampledCurve m_saturationFactor;
    const SampledCurve m_lightnessFactor;
};
