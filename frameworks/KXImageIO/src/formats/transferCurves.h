#pragma once

#include <algorithm>
#include <cmath>

namespace KXImageIO {

// How samples code light, 1 being the white of paper and, nearly, of the screen. Without libraries, since
// decoders use them too.

// The coding of sRGB. It goes on evenly above 1, and below 0 it mirrors, so that colours of other spaces
// pass.
inline double encodedSRGB(double linear)
{
    const double light = std::abs(linear);
    return std::copysign(
        light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055, linear);
}

inline double decodedSRGB(double encoded)
{
    const double value = std::abs(encoded);
    return std::copysign(value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4), encoded);
}

// High dynamic range is fitted to an ordinary screen. Up to the knee, light stays; all above bends towards
// the screen's white.
inline double withShoulder(double light)
{
    constexpr double knee = 0.7;
    const double above = light - knee;
    return above <= 0 ? light : knee + (1 - knee) * above / (above + 1 - knee);
}

inline double lightOfPQ(double signal)
{
    constexpr double brightestNits = 10000;
    constexpr double paperNits = 203;
    const double root = std::pow(signal, 1 / 78.84375);
    const double part = std::max(root - 0.8359375, 0.0) / (18.8515625 - 18.6875 * root);
    return withShoulder(std::pow(part, 1 / 0.1593017578125) * brightestNits / paperNits);
}

inline double lightOfHLG(double signal)
{
    constexpr double paperSignal = 0.75;
    constexpr double screenGamma = 1.2;
    const auto scene = [](double value) {
        return value <= 0.5 ? value * value / 3
                            : (std::exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12;
    };
    return withShoulder(std::pow(scene(signal) / scene(paperSignal), screenGamma));
}

} // namespace KXImageIO
