#pragma once

#include <array>

struct PixelSpan;

// In linear light: colours as they would look under a light of this temperature.
class IVWhiteBalanceFilter {
public:
    IVWhiteBalanceFilter(double temperature, double tint);
    void apply(PixelSpan &pixels) const;

    // Of red, green and blue, the largest being 1. Temperatures are in kelvin; a tint runs from -100
    // (magenta) to 100 (green).
    static std::array<double, 3> factors(double temperature, double tint);

private:
    const std::array<double, 3> m_factors;
};
