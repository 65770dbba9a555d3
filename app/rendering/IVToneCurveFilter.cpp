#include "IVToneCurveFilter.h"

#include "IVSplineCurve.h"
#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>

namespace {

using Channel = IVImageStandardFilters::Channel;

// 256 steps, straight between them.
SampledCurve sampled(auto function)
{
    std::array<double, 256> steps;
    for (int i = 0; i < 256; ++i)
        steps[i] = function(i) / 255;
    return SampledCurve([&](double value) {
        const int step = std::min(int(value * 255), 254);
        return std::lerp(steps[step], steps[step + 1], value * 255 - step);
    });
}

SampledCurve curve(const IVImageStandardFilters &settings, Channel channel)
{
    const IVSplineCurve own(settings.curve(channel));
    const IVSplineCurve all(settings.curve(Channel::RGB));
    return sampled([&](int value) { return all.at(own.at(value)); });
}

} // namespace

IVToneCurveFilter::IVToneCurveFilter(const IVImageStandardFilters &settings)
    : m_curves{curve(settings, Channel::Red), curve(settings, Channel::Green), curve(settings, Channel::Blue)}
    , m_bendsLightness(settings.curve(Channel::Luminance).size() > 1)
    , m_lightness(sampled([spline = IVSplineCurve(settings.curve(Channel::Luminance))](
                              int value) { return spline.at(value); }))
{
}

WIDE_VECTORS void IVToneCurveFilter::apply(PixelSpan &pixels) const
{
    for (int c = 0; c < 3; ++c)
        m_curves[c].applyWithin(pixels.colors()[c], pixels.count);
    if (m_bendsLightness)
        bendLightness(pixels);
}

// Lightness is the middle between the largest and the smallest part. With hue and saturation kept, the parts
// keep their distances from it in proportion to the room that it has towards black or white.
WIDE_VECTORS void IVToneCurveFilter::bendLightness(PixelSpan &pixels) const
{
#pragma GCC ivdep // the curve isn't part of the pixels
    for (int i = 0; i < pixels.count; ++i) {
        const float r = pixels.red[i];
        const float g = pixels.green[i];
        const float b = pixels.blue[i];
        const float before = (std::min(std::min(r, g), b) + std::max(std::max(r, g), b)) / 2;
        const float after = m_lightness(before);
        const float scale = std::min(after, 1 - after) / std::max(std::min(before, 1 - before), 1e-9f);
        pixels.red[i] = after + (r - before) * scale;
        pixels.green[i] = after + (g - before) * scale;
        pixels.blue[i] = after + (b - before) * scale;
    }
}
