#pragma once

#include "IVHistogramData.h"

#include <optional>

#include <QColor>

class QPainter;

// A histogram as the pane's three plots show it: on a dark plate in either appearance, over a grid, with a
// line at the luminance under the picker.
struct IVHistogramLayer {
    static constexpr int histogramWidth = 256; // points, one a level

    IVHistogramData histogramData;
    IVHistogramData::Type histogramType = IVHistogramData::Type::RGB;
    std::optional<int> currentLuminance;

    // The strength fades the counts where they are only the ground for something else.
    void paint(QPainter &painter, const QRectF &area, double strength = 1) const;

    // From 0 to 255. None for an invalid colour.
    static std::optional<int> luminance(const QColor &color);
    // From 0 to 1. Large counts share the top fifth, so that one peak doesn't flatten all the rest.
    static double heightOf(uint64_t count, uint64_t max);
};
