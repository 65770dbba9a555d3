#pragma once

struct PixelSpan;

// In linear light: moves colours away from or towards their grey, but leaves skin alone.
class IVVibranceFilter {
public:
    explicit IVVibranceFilter(double vibrance);
    void apply(PixelSpan &pixels) const;

private:
    const float m_factor;
};
