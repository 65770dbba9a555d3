#pragma once

#include "IVImageStandardFilters.h"
#include "SampledCurve.h"

struct PixelSpan;

// On sRGB-coded colours: spreads an input range over an output range, for each colour and then for all.
class IVLevelsFilter {
public:
    explicit IVLevelsFilter(const IVImageStandardFilters &settings);
    void apply(PixelSpan &pixels) const;

    // 1 with the middle handle halfway, more to its left.
    static double gamma(const IVImageStandardFilters::Range &range);

private:
    const std::array<SampledCurve, 3> m_curves;
};
