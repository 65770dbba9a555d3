/*
 * Plain value types for sizes and places in whole pixels. Sides are stored as given, negative ones
 * included, so a caller that needs pixels must ask isEmpty first.
 */
#pragma once

#include <cstdint>

namespace KXImageIO {

struct KXSize {
    int width = 0;
    int height = 0;

    bool isEmpty() const { return width <= 0 || height <= 0; }
    // Widened before the multiplication: 65536 by 65536 gives 4294967296, which an int can't hold.
    int64_t area() const { return int64_t(width) * height; }
    KXSize transposed() const { return {height, width}; }
    bool operator==(const KXSize &) const = default;
};

struct KXRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    KXRect() = default;
    KXRect(int x, int y, int width, int height)
        : x(x)
        , y(y)
        , width(width)
        , height(height)
    {
    }
    explicit KXRect(KXSize size)
        : width(size.width)
        , height(size.height)
    {
    }

    KXSize size() const { return {width, height}; }
    // True only when all four members are zero; a rectangle at x 5 without width is not null.
    bool isNull() const { return *this == KXRect(); }
    bool operator==(const KXRect &) const = default;
};

} // namespace KXImageIO
