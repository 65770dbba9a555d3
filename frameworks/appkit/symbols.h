#pragma once

#include <QLinearGradient>
#include <QPainterPath>

// Small shapes for those who paint by themselves, in the middle of a rectangle of which they take the share
// "scale".
namespace symbols {

// Lines, to be stroked.
QPainterPath plus(const QRectF &rect, double scale);
QPainterPath minus(const QRectF &rect, double scale);

// Outlines, to be filled.
QPainterPath check(const QRectF &rect, double scale, double thickness);
QPainterPath cross(const QRectF &rect, double scale, double thickness);
QPainterPath arrow(const QRectF &rect, double scale, double thickness, Qt::Edge tip);
QPainterPath pencil(const QRectF &rect, double scale, double thickness);

// From the top of whatever it fills to its lowest tenth. A KXView takes it as its palette's window brush.
QLinearGradient gradient(const QColor &start = QColor::fromRgbF(0.55F, 0.55F, 0.55F, 0.9F),
    const QColor &end = QColor::fromRgbF(0.12F, 0.12F, 0.12F));

} // namespace symbols
