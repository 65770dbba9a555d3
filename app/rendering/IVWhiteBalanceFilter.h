#pragma once

#include <array>

struct PixelSpan;

// In linear light: colours as they would look under a light of this temperature.
class IVWhiteBalanceFilter {
public:
    IVWhiteBalanceFilter(double temperature, double tint);
    void apply(PixelSpan &pixels) const;

    // The factors of red, green and blue, the largest being 1. Temperatures are in kelvin; a tint runs from
    // -100 (magenta) to 100 (green).
    static std::array<double, 3> factors(double temperature, double tint);

    struct Setting {
        double temperature;
        double tint;
    };
    // The setting that turns a colour in linear light grey, or comes nearest between 2500 and 15000 kelvin.
    static Setting neutralizing(const std::array<double, 3> &color);

private:
    const std::array<double, 3> m_factors;
};
