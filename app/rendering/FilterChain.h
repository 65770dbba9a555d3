#pragma once

#include "IVSelectiveColorFilter.h"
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
    bool changesCoded() const { return !coded.empty() || selectiveColor || !afterSelectiveColor.empty(); }

    // In linear light.
    Filters beforeSharpening;
    std::optional<LuminanceSharpening> sharpening;
    Filters afterSharpening;
    // On sRGB-coded colours.
    Filters coded;
    std::optional<IVSelectiveColorFilter> selectiveColor;
    Filters afterSelectiveColor;

private:
    void addBasic(const IVImageStandardFilters &settings, double scale);
    void addColors(const IVImageStandardFilters &settings, double scale);
    void addEffects(const IVImageStandardFilters &settings, const PictureGeometry &geometry);
};
