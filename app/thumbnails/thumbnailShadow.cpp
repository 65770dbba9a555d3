#include "thumbnailShadow.h"

#include <algorithm>
#include <cmath>

#include <QPainter>
#include <QPixmapCache>

namespace {

constexpr int offset = 2;
constexpr int blur = 5; // how far the edge is spread to both sides
constexpr double strength = 0.5;

// How dark the shadow is so far inside its edge.
double darkness(double distance)
{
    const double t = std::clamp((distance + blur) / (2 * blur), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// A small shadow whose corners serve for all sizes.
QPixmap shadowTile(int corner, qreal scale)
{
    const QString key = QStringLiteral("thumbnail shadow %1").arg(scale);
    QPixmap pixmap;
    if (QPixmapCache::find(key, &pixmap))
        return pixmap;
    const int side = int(std::ceil((2 * corner + 1) * scale));
    QImage tile(side, side, QImage::Format_ARGB32_Premultiplied);
    const auto edge = [&](int i) { return darkness(std::min(i + 0.5, side - i - 0.5) / scale - blur); };
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x)
            tile.setPixel(x, y, qRgba(0, 0, 0, int(255 * strength * edge(x) * edge(y))));
    }
    pixmap = QPixmap::fromImage(tile);
    QPixmapCache::insert(key, pixmap);
    return pixmap;
}

} // namespace

void drawThumbnailShadow(QPainter &painter, const QRect &picture)
{
    const QRectF shadow = QRectF(picture).translated(offset, offset).adjusted(-blur, -blur, blur, blur);
    const double corner = std::min({2.0 * blur, shadow.width() / 2, shadow.height() / 2});
    const qreal scale = painter.device()->devicePixelRatio();
    const QPixmap tile = shadowTile(2 * blur, scale);
    const double from[] = {0, 2 * blur * scale, tile.width() - 2 * blur * scale, double(tile.width())};
    const double toX[] = {shadow.left(), shadow.left() + corner, shadow.right() - corner, shadow.right()};
    const double toY[] = {shadow.top(), shadow.top() + corner, shadow.bottom() - corner, shadow.bottom()};
    painter.save(); // it would shine through a transparent picture
    painter.setClipRegion(QRegion(shadow.toAlignedRect()) - picture, Qt::IntersectClip);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            if (row == 1 && column == 1)
                continue; // hidden by the picture
            painter.drawPixmap(QRectF(QPointF(toX[column], toY[row]), QPointF(toX[column + 1], toY[row + 1])),
                tile, QRectF(QPointF(from[column], from[row]), QPointF(from[column + 1], from[row + 1])));
        }
    }
    painter.restore();
}
