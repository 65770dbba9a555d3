#pragma once

#include "PixelFilter.h"

// In linear light: moves colours away from or towards their grey, but leaves skin alone.
class IVVibranceFilter : public PixelFilter {
public:
    explicit IVVibranceFilter(double vibrance);
    void apply(PixelSpan &pixels) const override;

private:
    const float m_factor;
};
