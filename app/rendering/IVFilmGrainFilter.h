#pragma once

struct PixelSpan;

// On sRGB-coded colours: grain that belongs to the picture. It stays where it is while the view moves, and
// gets finer and fainter as the picture shrinks.
class IVFilmGrainFilter {
public:
    // Intensity and size run from 0 to 1; the scale is that of the output.
    IVFilmGrainFilter(double intensity, double size, double scale);
    void apply(PixelSpan &pixels) const;

private:
    const float m_grainsPerPixel;
    const float m_strength;
};
