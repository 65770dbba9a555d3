#pragma once

#include <QRectF>

class IVImage;
class QPainter;

// Stars, colour tag, flag and the sign of adjustments, in the top right corner of what is seen of a picture.
void drawMetadataLayer(QPainter &painter, const IVImage &image, const QRectF &frame);
