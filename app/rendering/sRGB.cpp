#include "sRGB.h"

#include "PixelSpan.h"
#include "SampledCurve.h"
#include "wideVectors.h"

#include <cmath>

namespace {

// Within its callers, so that it takes part in their wide vectors.
[[gnu::always_inline]] inline void apply(PixelSpan &pixels, auto function)
{
    for (float *plane : pixels.colors()) {
#pragma GCC ivdep // the curve isn't part of the pixels
        for (int i = 0; i < pixels.count; ++i)
            plane[i] = std::copysign(function(std::abs(plane[i])), plane[i]);
    }
}

} // namespace

WIDE_VECTORS void encodeSRGB(PixelSpan &pixels)
{
    // Over the root the curve is nearly straight, so that a short table does. It reaches to four times white.
    static const SampledCurve curve([](double root) { return encodedSRGB(4 * root * root); });
    apply(pixels, [](float value) { return curve(std::sqrt(value) / 2); });
}

WIDE_VECTORS void decodeSRGB(PixelSpan &pixels)
{
    static const SampledCurve curve([](double half) { return decodedSRGB(2 * half); });
    apply(pixels, [](float value) { return curve(value / 2); });
}
