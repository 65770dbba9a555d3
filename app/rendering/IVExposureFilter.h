#pragma once

struct PixelSpan;

// In linear light: each stop doubles it.
class IVExposureFilter {
public:
    explicit IVExposureFilter(double stops);
    void apply(PixelSpan &pixels) const;

private:
    const float m_factor;
};
