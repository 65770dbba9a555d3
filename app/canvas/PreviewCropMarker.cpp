#include "PreviewCropMarker.h"

#include "text.h"

#include <algorithm>
#include <cmath>

#include <QPainter>
#include <QPainterPath>
#include <QPixmap>

namespace {

constexpr double handleLength = 16;
constexpr double handleWidth = 3;
constexpr double labelDistance = 6;
constexpr int smallestLabelled = 20; // image pixels
constexpr QColor markerShade(0, 0, 0, 110); // around what is white

// On whole device pixels, where lines are sharp.
QRectF snappedToPixels(const QRectF &rect, const QPainter &painter)
{
    const double ratio = painter.device()->devicePixelRatioF();
    const auto snap = [ratio](QPointF point) { return QPointF((point * ratio).toPoint()) / ratio; };
    return {snap(rect.topLeft()), snap(rect.bottomRight())};
}

void drawOutline(QPainter &painter, const QRectF &rect)
{
    const QRectF line = rect.adjusted(0.5, 0.5, -0.5, -0.5);
    QPen pen(markerShade, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    painter.setPen(pen);
    painter.drawRect(line);
    pen.setColor(Qt::white);
    pen.setDashPattern({6, 5});
    painter.setPen(pen);
    painter.drawRect(line);
}

// Inside the rectangle, so that they are seen where it touches the view's edge.
void drawHandles(QPainter &painter, const QRectF &rect)
{
    const double length = std::floor(std::min({handleLength, rect.width() / 4, rect.height() / 4}));
    const double width = std::min(handleWidth, length);
    QList<QRectF> bars;
    for (const double share : {0.0, 0.5, 1.0}) {
        const double x = rect.left() + std::floor(share * (rect.width() - length));
        const double y = rect.top() + std::floor(share * (rect.height() - length));
        bars << QRectF(x, rect.top(), length, width) << QRectF(x, rect.bottom() - width, length, width)
             << QRectF(rect.left(), y, width, length) << QRectF(rect.right() - width, y, width, length);
    }
    for (const QRectF &bar : std::as_const(bars))
        painter.fillRect(bar.adjusted(-1, -1, 1, 1), markerShade);
    for (const QRectF &bar : std::as_const(bars))
        painter.fillRect(bar, Qt::white);
}

void drawPlate(QPainter &painter, const QRectF &rect, const QString &words)
{
    QPainterPath plate;
    plate.addRoundedRect(rect, 5, 5);
    painter.fillPath(plate, QColor(50, 50, 50, 220));
    painter.setPen(Qt::white);
    painter.drawText(rect, Qt::AlignCenter | Qt::TextWordWrap, words);
}

// Above or left of the middle of an edge, or inside where there is no room.
void drawMeasure(QPainter &painter, const QRectF &view, QPointF middle, QPointF outwards, int pixels)
{
    const QString words = text("%1 px", {QString::number(pixels)});
    const QSizeF size = painter.fontMetrics().size(Qt::TextSingleLine, words) + QSize(12, 2);
    const QPointF away(outwards.x() * (size.width() / 2 + labelDistance),
        outwards.y() * (size.height() / 2 + labelDistance));
    QRectF label(QPointF(), size);
    label.moveCenter(middle + away);
    if (!view.contains(label))
        label.moveCenter(middle - away);
    drawPlate(painter, snappedToPixels(label, painter), words);
}

} // namespace

void PreviewCropMarker::drawCropMarker(
    QPainter &painter, const QRectF &view, const QRectF &whole, QSize pixels)
{
    // Zoomed in, most of the dashes would lie far outside.
    const QRectF rect = snappedToPixels(whole, painter);
    const QRectF seen = rect & view.adjusted(-2, -2, 2, 2);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath around;
    around.addRect(view);
    around.addRect(rect & view);
    painter.fillPath(around, QColor(0, 0, 0, 178));
    if (!seen.isEmpty())
        drawOutline(painter, seen);
    drawHandles(painter, rect);
    if (std::min(pixels.width(), pixels.height()) > smallestLabelled) {
        drawMeasure(painter, view, {rect.center().x(), rect.top()}, {0, -1}, pixels.width());
        drawMeasure(painter, view, {rect.left(), rect.center().y()}, {-1, 0}, pixels.height());
    }
    painter.restore();
}

void PreviewCropMarker::drawGrid(QPainter &painter, const QRectF &rect)
{
    for (const auto &[color, shift] : {std::pair(QColor(0, 0, 0, 60), 1), {QColor(255, 255, 255, 170), 0}}) {
        for (const int third : {1, 2}) {
            const double x = std::floor(rect.left() + rect.width() * third / 3) + shift;
            const double y = std::floor(rect.top() + rect.height() * third / 3) + shift;
            painter.fillRect(QRectF(x, rect.top(), 1, rect.height()), color);
            painter.fillRect(QRectF(rect.left(), y, rect.width(), 1), color);
        }
    }
}

void PreviewCropMarker::drawLine(QPainter &painter, const QLineF &line)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    for (const QPen &pen : {QPen(markerShade, 3), QPen(Qt::white, 1)}) {
        painter.setPen(pen);
        painter.drawLine(line);
    }
    painter.restore();
}

void PreviewCropMarker::drawHint(QPainter &painter, const QRectF &view, const QString &words)
{
    constexpr QMarginsF padding(10, 5, 10, 5);
    constexpr double distance = 16;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF room = view.adjusted(distance, 0, -distance, -distance).marginsRemoved(padding);
    const QRectF rect =
        painter.boundingRect(room, Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap, words);
    drawPlate(painter, snappedToPixels(rect.marginsAdded(padding), painter), words);
    painter.restore();
}

QCursor PreviewCropMarker::cursorForPoint(QPoint pixel, double devicePixelRatio)
{
    constexpr int middle = 12;
    QPixmap pixmap(QSize(50, 40) * devicePixelRatio);
    pixmap.setDevicePixelRatio(devicePixelRatio);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.translate(middle + 0.5, middle + 0.5);
    for (const QPointF arm : {QPointF(1, 0), QPointF(0, 1), QPointF(-1, 0), QPointF(0, -1)})
        drawLine(painter, {arm * 3, arm * (middle - 1)});
    QFont font = painter.font();
    font.setPixelSize(10);
    painter.setFont(font);
    for (const auto &[color, shift] : {std::pair(Qt::black, 1), {Qt::white, 0}}) {
        painter.setPen(color);
        painter.drawText(QPoint(4 + shift, 13 + shift), QString::number(pixel.x()));
        painter.drawText(QPoint(4 + shift, 24 + shift), QString::number(pixel.y()));
    }
    painter.end();
    const int hotSpot = int(middle * devicePixelRatio); // X11 counts device pixels
    return QCursor(pixmap, hotSpot, hotSpot);
}
