#pragma once

#include <QSizeF>

struct PixelSpan;

// On sRGB-coded colours: darkens the picture towards its edges, or brightens it with a negative amount. All
// values are in percent.
class IVVignetteFilter {
public:
    IVVignetteFilter(double amount, double radius, double feather, QSizeF picture);
    void apply(PixelSpan &pixels) const;

private:
    const float m_strength;
    const float m_end; // of the ramp: 0 in the middle, 1 at the middle of each edge
    const float m_start;
    const QSizeF m_half;
};
