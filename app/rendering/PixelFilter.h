#pragma once

struct PixelSpan;

// One adjustment, made ready for one picture. Colours are straight, in linear light or coded as sRGB as each
// filter says. Any thread applies it.
class PixelFilter {
public:
    virtual ~PixelFilter() = default;
    virtual void apply(PixelSpan &pixels) const = 0;
};
