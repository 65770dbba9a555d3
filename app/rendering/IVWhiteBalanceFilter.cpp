#include "IVWhiteBalanceFilter.h"

#include "PixelSpan.h"
#include "wideVectors.h"

#include <algorithm>

namespace {

// The x of a light's colour. Above 4000 kelvin this is daylight.
double chromaticity(double kelvin)
{
    const double t = 1000 / kelvin;
    if (kelvin <= 4000)
        return ((0.27475 * t - 0.98598) * t + 1.17444) * t + 0.145986;
    if (kelvin <= 7000)
        return ((-4.607 * t + 2.9678) * t + 0.09911) * t + 0.244063;
    return ((-2.0064 * t + 1.9018) * t + 0.24748) * t + 0.23704;
}

// The place between the ends from which on a value is too high, or one of the ends.
double bisected(double low, double high, const auto &isTooHigh)
{
    for (int step = 0; step < 30; ++step) {
        const double middle = (low + high) / 2;
        (isTooHigh(middle) ? high : low) = middle;
    }
    return (low + high) / 2;
}

} // namespace

IVWhiteBalanceFilter::IVWhiteBalanceFilter(double temperature, double tint)
    : m_factors(factors(temperature, tint))
{
}

std::array<double, 3> IVWhiteBalanceFilter::factors(double temperature, double tint)
{
    const double x = chromaticity(temperature);
    const double y = (-3 * x + 2.87) * x - 0.275;
    const double X = x / y;
    const double Z = (1 - x - y) / y;
    double red = 3.24071 * X - 1.53726 - 0.498571 * Z;
    double green = -0.969258 * X + 1.87599 + 0.0415557 * Z;
    double blue = 0.0556352 * X - 0.203996 + 1.05707 * Z;
    const double largest = std::max({red, green, blue});
    red = std::clamp(red / largest - tint / 510, 0.0, 1.0);
    green = std::clamp(green / largest + tint / 510, 0.0, 1.0);
    blue /= largest;
    return {red, green, blue};
}

// At each temperature one tint makes red and green equal; with that, blue rises with the temperature.
IVWhiteBalanceFilter::Setting IVWhiteBalanceFilter::neutralizing(const std::array<double, 3> &color)
{
    const auto balanced = [&](double temperature, double tint) {
        const auto [red, green, blue] = factors(temperature, tint);
        return std::array{color[0] * red, color[1] * green, color[2] * blue};
    };
    const auto tintAt = [&](double temperature) {
        return bisected(-100, 100, [&](double tint) {
            const auto [red, green, blue] = balanced(temperature, tint);
            return green > red;
        });
    };
    const double temperature = bisected(2500, 15000, [&](double kelvin) {
        const auto [red, green, blue] = balanced(kelvin, tintAt(kelvin));
        return blue > (red + green) / 2;
    });
    return {temperature, tintAt(temperature)};
}

WIDE_VECTORS void IVWhiteBalanceFilter::apply(PixelSpan &pixels) const
{
    for (int c = 0; c < 3; ++c) {
        float *const plane = pixels.colors()[c];
        const float factor = float(m_factors[c]);
        for (int i = 0; i < pixels.count; ++i)
            plane[i] *= factor;
    }
}
