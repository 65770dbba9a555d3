#pragma once

#include "LuminanceSharpening.h"
#include "RenderImage.h"

#include <functional>
#include <optional>
#include <vector>

struct PixelSpan;

// The adjustments of a picture in the order in which they work, made ready for drawing it.
struct FilterChain {
    using Filters = std::vector<std::function<void(PixelSpan &)>>;

    explicit FilterChain(const RenderImage &image);
    bool isEmpty() const;

    // In linear light.
    Filters beforeSharpening;
    std::optional<LuminanceSharpening> sharpening;
    Filters afterSharpening;
    // On sRGB-coded colours.
    Filters coded;

private:
    void addBasic(const IVImageStandardFilters &settings, double scale);
    void addColors(const IVImageStandardFilters &settings);
    void addEffects(const IVImageStandardFilters &settings, const PictureGeometry &geometry);
};
