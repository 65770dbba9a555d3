#pragma once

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
};
