#pragma once

#include "IVImageStandardFilters.h"
#include "SampledCurve.h"

struct PixelSpan;

// On sRGB-coded colours: the curve of each colour, then that of all three, then that of the lightness.
class IVToneCurveFilter {
public:
    explicit IVToneCurveFilter(const IVImageStandardFilters &settings);
    void apply(PixelSpan &pixels) const;

private:
    void bendLightness(PixelSpan &pixels) const;

    const std::array<SampledCurve, 3> m_curves;
    const bool m_bendsLightness;
    const SampledCurve m_lightness;
};
