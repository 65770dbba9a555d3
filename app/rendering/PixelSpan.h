#pragma once

#include "Pixel.h"

#include <array>

// A run of neighbouring pixels of one row, a plane each colour, on their way from the source to the output.
// It fits the first-level cache, so that every step costs arithmetic and no memory.
struct PixelSpan {
    static constexpr int capacity = 256;

    alignas(32) float red[capacity];
    alignas(32) float green[capacity];
    alignas(32) float blue[capacity];
    alignas(32) float alpha[capacity]; // straight; the fourth ink of a CMYK source
    int count = 0;
    // Of the first pixel, in the output's pixels before they are turned upright.
    int x = 0;
    int y = 0;

    std::array<float *, 3> colors() { return {red, green, blue}; }

    void load(const Pixel *pixels, int pixelCount)
    {
        count = pixelCount;
        for (int i = 0; i < count; ++i) {
            red[i] = pixels[i][0];
            green[i] = pixels[i][1];
            blue[i] = pixels[i][2];
            alpha[i] = pixels[i][3];
        }
    }

    void store(Pixel *pixels) const
    {
        for (int i = 0; i < count; ++i)
            pixels[i] = Pixel{red[i], green[i], blue[i], alpha[i]};
    }
};
