#include "IVLevelsFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>
#include <cmath>

namespace {

using Channel = IVImageStandardFilters::Channel;
using Levels = IVImageStandardFilters::Levels;

double mapped(double value, const Levels &levels)
{
    const double width = std::max(levels.in.max - levels.in.min, 1.0);
    const double within = std::clamp((value * 255 - levels.in.min) / width, 0.0, 1.0);
    const double bent = std::pow(within, 1 / IVLevelsFilter::gamma(levels.in));
    return (levels.out.min + (levels.out.max - levels.out.min) * bent) / 255;
}

SampledCurve levelsCurve(const IVImageStandardFilters &settings, Channel channel)
{
    const Levels &own = settings.levels(channel);
    const Levels &all = settings.levels(Channel::RGB);
    // Then there is nothing to spread, so that values outside of the range stay as well.
    const bool keepsAll =
        all.in.min == all.out.min && all.in.max == all.out.max && IVLevelsFilter::gamma(all.in) == 1;
    return SampledCurve([&](double value) {
        const double result = mapped(value, own);
        return keepsAll ? result : mapped(result, all);
    });
}

} // namespace

IVLevelsFilter::IVLevelsFilter(const IVImageStandardFilters &settings)
    : m_curves{levelsCurve(settings, Channel::Red), levelsCurve(settings, Channel::Green),
        levelsCurve(settings, Channel::Blue)}
{
}

double IVLevelsFilter::gamma(const IVImageStandardFilters::Range &range)
{
    const double half = (range.max - range.min) / 2;
    return half < 2 ? 1 : 1 + 0.8 * (range.min + half - range.mid) / half;
}

WIDE_VECTORS void IVLevelsFilter::apply(PixelSpan &pixels) const
{
    for (int c = 0; c < 3; ++c)
        m_curves[c].applyWithin(pixels.colors()[c], pixels.count);
}
