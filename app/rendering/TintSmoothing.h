#pragma once

#include "Pixel.h"

#include <vector>

#include <QSize>

// What of a colour is left without its lightness: how far red and blue lie above green. A plane each.
struct Tints {
    std::vector<float> red;
    std::vector<float> blue;
};

// Frees tints from the noise of cameras and the blocks of JPEG: averages those of neighbours that are alike,
// so that different things keep theirs up to their edges.
class TintSmoothing {
public:
    // The scale is that of the output.
    explicit TintSmoothing(double scale);

    // How many pixels around an area have a say in it.
    int margin() const { return m_reach; }
    Tints tints(const Pixel *pixels, QSize size) const;

private:
    const int m_reach;
};
