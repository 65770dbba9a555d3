#pragma once

#include "Pixel.h"

#include <vector>

#include <QSize>

// In linear light: strengthens what differs from its surroundings in luminance, and leaves hues.
class LuminanceSharpening {
public:
    // A strength of 1 doubles details finer than an image pixel or two; the scale is that of the output.
    LuminanceSharpening(double strength, double scale);

    // How many pixels around an area have a say in it.
    int margin() const { return int(m_weights.size()) - 1; }
    // Beyond the pixels given their edge repeats.
    void apply(Pixel *pixels, QSize size) const;

private:
    const float m_strength;
    std::vector<float> m_weights; // of the middle and its neighbours on each side
};
