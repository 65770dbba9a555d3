#pragma once

struct PixelSpan;

// On sRGB-coded colours: makes grey of them. The weights are in percent and need not add up to 100.
class IVBWFilter {
public:
    IVBWFilter(double red, double green, double blue);
    void apply(PixelSpan &pixels) const;

private:
    const float m_red;
    const float m_green;
    const float m_blue;
};
