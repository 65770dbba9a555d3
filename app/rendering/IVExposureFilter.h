#pragma once

#include "PixelFilter.h"

// In linear light: each stop doubles it.
class IVExposureFilter : public PixelFilter {
public:
    explicit IVExposureFilter(double stops);
    void apply(PixelSpan &pixels) const override;

private:
    const float m_factor;
};
