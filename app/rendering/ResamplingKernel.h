#pragma once

#include "Pixel.h"

#include <cstddef>
#include <vector>

// The weights with which neighbouring source pixels make an output pixel: a cubic that keeps pictures sharp,
// widened when the picture shrinks so that every source pixel has its share.
class ResamplingKernel {
public:
    struct Taps {
        int first; // source pixel
        const Pixel *weights; // count() of them, each for all samples of a pixel
    };

    // The step is the distance between output pixels, in source pixels.
    explicit ResamplingKernel(double step);

    int count() const { return m_count; } // even
    // For an output pixel whose middle lies at this source position; whole numbers are middles of pixels.
    Taps at(double position) const
    {
        const int before = int(position) - (position < int(position));
        const auto place = size_t((position - before) * places + 0.5);
        return {before - m_count / 2 + 1, &m_weights[place * m_count]};
    }

private:
    // Places between two source pixels that have weights of their own.
    static constexpr int places = 512;

    int m_count;
    std::vector<Pixel> m_weights;
};
