#pragma once

#include <QCursor>
#include <QRectF>

class QPainter;

// How a selection looks on any picture, light or dark. Lengths are points.
namespace PreviewCropMarker {

// Dims the view around the rectangle, and gives that its outline, handles and measures.
void drawCropMarker(QPainter &painter, const QRectF &view, const QRectF &rect, QSize pixels);
void drawGrid(QPainter &painter, const QRectF &rect); // of thirds
void drawLine(QPainter &painter, const QLineF &line);
void drawHint(QPainter &painter, const QRectF &view, const QString &words); // at the view's lower edge
// A cross, with the numbers of an image pixel beside it.
QCursor cursorForPoint(QPoint pixel, double devicePixelRatio);

} // namespace PreviewCropMarker
