#pragma once

#include <algorithm>
#include <cmath>

#include <QRectF>

// Moves a rectangle to the middle of a larger space, on whole points. In a smaller one it stays where it is.
inline QRectF KXCenterRect(const QRectF &rect, const QSizeF &space)
{
    const auto margin = [](double inner, double outer) {
        return std::floor(std::max(outer - inner, 0.0) / 2);
    };
    return rect.translated(margin(rect.width(), space.width()), margin(rect.height(), space.height()));
}
