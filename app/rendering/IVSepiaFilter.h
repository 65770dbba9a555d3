#pragma once

struct PixelSpan;

// On sRGB-coded colours: the brown of old prints, mixed in from 0 (not at all) to 1 (nothing else).
class IVSepiaFilter {
public:
    explicit IVSepiaFilter(double intensity);
    void apply(PixelSpan &pixels) const;

private:
    const float m_intensity;
};
