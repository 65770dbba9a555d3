#include "symbols.h"

#include <algorithm>
#include <numbers>

using std::numbers::sqrt2;

namespace {

QPainterPath centredOutline(const QRectF &rect, const QList<QPointF> &corners)
{
    QPainterPath path;
    path.addPolygon(QPolygonF(corners));
    path.closeSubpath();
    return path.translated(rect.center() - path.boundingRect().center());
}

double symbolSide(const QRectF &rect, double scale)
{
    return std::min(rect.width(), rect.height()) * scale;
}

} // namespace

QPainterPath symbols::minus(const QRectF &rect, double scale)
{
    const QPointF half(symbolSide(rect, scale) / 2, 0);
    QPainterPath path(rect.center() - half);
    path.lineTo(rect.center() + half);
    return path;
}

QPainterPath symbols::plus(const QRectF &rect, double scale)
{
    const QPointF half(0, symbolSide(rect, scale) / 2);
    QPainterPath path = minus(rect, scale);
    path.moveTo(rect.center() - half);
    path.lineTo(rect.center() + half);
    return path;
}

QPainterPath symbols::check(const QRectF &rect, double scale, double thickness)
{
    const QSizeF size = QSizeF(32, 25).scaled(rect.size() * scale, Qt::KeepAspectRatio);
    const double w = size.width();
    const double h = size.height();
    const double t = thickness / sqrt2;
    const double corner = w - (h - t);
    return centredOutline(
        rect, {{0, h - corner}, {t, h - corner - t}, {corner, h - 2 * t}, {w - t, 0}, {w, t}, {corner, h}});
}

QPainterPath symbols::cross(const QRectF &rect, double scale, double thickness)
{
    const double s = symbolSide(rect, scale);
    const double m = s / 2;
    const double t = thickness / sqrt2;
    return centredOutline(rect,
        {{0, t}, {t, 0}, {m, m - t}, {s - t, 0}, {s, t}, {m + t, m}, {s, s - t}, {s - t, s}, {m, m + t},
            {t, s}, {0, s - t}, {m - t, m}});
}

QPainterPath symbols::arrow(const QRectF &rect, double scale, double thickness, Qt::Edge tip)
{
    const bool isUpright = tip == Qt::TopEdge || tip == Qt::BottomEdge;
    const QSizeF size = (isUpright ? rect.size().transposed() : rect.size()) * scale;
    const double w = size.width();
    const double h = size.height();
    QList<QPointF> corners{
        {0, h / 2}, {w - thickness, 0}, {w, 0}, {thickness, h / 2}, {w, h}, {w - thickness, h}};
    for (QPointF &corner : corners) {
        if (tip == Qt::RightEdge || tip == Qt::BottomEdge)
            corner.setX(-corner.x());
        if (isUpright)
            corner = corner.transposed();
    }
    return centredOutline(rect, corners);
}

QPainterPath symbols::pencil(const QRectF &rect, double scale, double thickness)
{
    const double w = rect.width() * scale;
    const double h = rect.height() * scale;
    const double t = thickness / sqrt2;
    return centredOutline(rect, {{0, h}, {0, h - t}, {w - t, 0}, {w, t}, {t, h}});
}

QLinearGradient symbols::gradient(const QColor &start, const QColor &end)
{
    QLinearGradient result(0, 0, 0, 1);
    result.setCoordinateMode(QGradient::ObjectMode);
    result.setStops({{0, start}, {0.9, end}, {1, end}});
    return result;
}
