/*
 * Sharpens by adding back, with a strength, the difference between each pixel's luminance and a
 * blurred copy of it. The constructor prepares half of a symmetrical bell curve, and apply() blurs
 * with it along rows and then along columns. Both passes write to buffers of their own, so the
 * pixels change only once their luminance has been read.
 */
#include "LuminanceSharpening.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double radius = 1.2; // image pixels
constexpr int largestMargin = 48;

// The part of a bell curve that falls on a pixel at this distance.
double share(int distance, double deviation)
{
    const auto below = [&](double x) { return std::erf(x / deviation / std::numbers::sqrt2) / 2; };
    return below(distance + 0.5) - below(distance - 0.5);
}

} // namespace

LuminanceSharpening::LuminanceSharpening(double strength, double scale)
    : m_strength(float(strength))
{
    const double deviation = radius * scale;
    // Three deviations hold nearly all of the curve. At a scale of 1 that is 3.6, so a margin of 4
    // and five weights.
    const int margin = std::clamp(int(std::ceil(3 * deviation)), 1, largestMargin);
    double sum = 0;
    for (int i = -margin; i <= margin; ++i)
        sum += share(i, deviation);
    // Divided by the sum over both sides, the weights add up to 1, so even areas show no detail
    // and stay as they are.
    for (int i = 0; i <= margin; ++i)
        m_weights.push_back(float(share(i, deviation) / sum));
}

void LuminanceSharpening::apply(Pixel *pixels, QSize size) const
{
    const int width = size.width();
    const int height = size.height();
    const auto blurred = [this](const float *values, int position, int count, int stride) {
        float sum = m_weights[0] * values[position * stride];
        for (int k = 1; k <= margin(); ++k) {
            const float before = values[std::max(position - k, 0) * stride];
            const float after = values[std::min(position + k, count - 1) * stride];
            sum += m_weights[k] * (before + after);
        }
        return sum;
    };

    // Over the root of the luminance, dark and light sides of an edge gain alike.
    std::vector<float> luminance(size_t(width) * height);
    std::ranges::transform(pixels, pixels + luminance.size(), luminance.begin(), [](const Pixel &pixel) {
        return std::sqrt(std::max(0.2126f * pixel[0] + 0.7152f * pixel[1] + 0.0722f * pixel[2], 0.0f));
    });
    std::vector<float> rows(luminance.size());
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            rows[size_t(y) * width + x] = blurred(&luminance[size_t(y) * width], x, width, 1);
    }
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const float before = luminance[size_t(y) * width + x];
            const float detail = before - blurred(&rows[x], y, height, width);
            const float after = std::max(before + m_strength * detail, 0.0f);
            // The luminance is a root, so the factor is squared: 0.5 raised to 0.6 gives 0.36 /
            // 0.25 = 1.44 for all three colours. Black has no ratio and stays.
            const float scale = before > 0 ? after * after / (before * before) : 1;
            pixels[size_t(y) * width + x] *= Pixel{scale, scale, scale, 1};
        }
    }
}
