#pragma once

#include "PixelSpan.h"
#include "SampledCurve.h"

#include <algorithm>
#include <cmath>

// Luminance and two colour differences of the roots of linear colours, which are about as even as the eye.
struct RootYIQ {
    RootYIQ(float red, float green, float blue)
    {
        const float r = std::sqrt(std::max(red, 0.0f));
        const float g = std::sqrt(std::max(green, 0.0f));
        const float b = std::sqrt(std::max(blue, 0.0f));
        y = 0.299f * r + 0.587f * g + 0.114f * b;
        i = 0.596f * r - 0.2755f * g - 0.321f * b;
        q = 0.212f * r - 0.523f * g + 0.311f * b;
    }

    float red() const { return squared(1.00048f * y + 0.955558f * i + 0.619549f * q); }
    float green() const { return squared(0.999864f * y - 0.271545f * i - 0.646786f * q); }
    float blue() const { return squared(0.999446f * y - 1.10803f * i + 1.70542f * q); }

    float y;
    float i;
    float q;

private:
    static float squared(float root)
    {
        const float positive = std::max(root, 0.0f);
        return positive * positive;
    }
};

// Bends the luminance, limited to 0 to 1, and leaves the colour differences.
inline void bendLuminance(PixelSpan &pixels, const SampledCurve &curve)
{
#pragma GCC ivdep // the curve isn't part of the pixels
    for (int i = 0; i < pixels.count; ++i) {
        RootYIQ color(pixels.red[i], pixels.green[i], pixels.blue[i]);
        color.y = curve(std::min(color.y, 1.0f));
        pixels.red[i] = color.red();
        pixels.green[i] = color.green();
        pixels.blue[i] = color.blue();
    }
}
