#include "atlasTiles.h"

#include <cmath>

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>
#include <QtMath>

namespace {

QImage emptyTile(double scale, const QColor &color)
{
    const int side = qCeil(MapTile::side * scale);
    QImage image(
        side, side, color.alpha() == 255 ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(double(side) / MapTile::side);
    image.fill(color);
    return image;
}

QPointF pointInTile(QPointF position, MapTile tile)
{
    return position * tile.worldSide() - QPointF(tile.x, tile.y) * MapTile::side;
}

// A bit for each edge of the tile that the point lies well beyond.
int edgesPassed(QPointF point)
{
    constexpr int low = -4, high = MapTile::side + 4;
    return (point.x() < low) | (point.x() > high) << 1 | (point.y() < low) << 2 | (point.y() > high) << 3;
}

// Without the corners that change nothing in the tile: a continent has 80,000.
QPolygonF outlineInTile(const QPolygonF &positions, MapTile tile)
{
    constexpr double leastStep = 0.8;
    QPolygonF outline;
    int beforeLast = 0, last = 0;
    for (const QPointF &position : positions) {
        const QPointF point = pointInTile(position, tile);
        const bool isEnd = outline.isEmpty() || &position == &positions.last();
        if (!isEnd && (point - outline.constLast()).manhattanLength() < leastStep)
            continue;
        const int edges = edgesPassed(point);
        if (beforeLast & last & edges) {
            outline.last() = point;
        } else {
            outline.append(point);
            beforeLast = last;
        }
        last = edges;
    }
    return outline;
}

QPainterPath pathInTile(const std::vector<Atlas::Line> &lines, MapTile tile, double leastExtent)
{
    QPainterPath path;
    for (const int turns : {-1, 0, 1}) {
        const MapTile copy{tile.zoom, tile.x + turns * (1 << tile.zoom), tile.y};
        for (const Atlas::Line &line : lines) {
            const QPointF first = pointInTile(line.bounds.topLeft(), copy);
            const QPointF last = pointInTile(line.bounds.bottomRight(), copy);
            if (!(edgesPassed(first) & edgesPassed(last)) && (last - first).manhattanLength() >= leastExtent)
                path.addPolygon(outlineInTile(line.positions, copy));
        }
    }
    return path;
}

// Stretched row by row, since only latitudes differ between the two projections.
QImage satelliteTile(const QImage &earth, MapTile tile, double scale)
{
    QImage image = emptyTile(scale, Qt::black);
    const double count = 1 << tile.zoom;
    const double ratio = image.devicePixelRatio();
    const auto rowOfEarth = [&](double row) {
        return (90 - locationAt({0, (tile.y + row / image.height()) / count}).latitude) / 180
            * earth.height();
    };
    image.setDevicePixelRatio(1);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (int row = 0; row < image.height(); ++row) {
        const double top = rowOfEarth(row);
        painter.resetTransform();
        painter.setClipRect(0, row, image.width(), 1);
        painter.translate(-tile.x * image.width(), row);
        painter.scale(count * image.width() / earth.width(), 1 / (rowOfEarth(row + 1) - top));
        painter.drawImage(QPointF(0, -top), earth);
    }
    painter.end();
    image.setDevicePixelRatio(ratio);
    return image;
}

void drawHaloed(
    QPainter &painter, QPointF baseline, const QString &name, const QColor &color, const QColor &halo)
{
    baseline.rx() -= QFontMetricsF(painter.font()).horizontalAdvance(name) / 2;
    painter.setPen(halo);
    for (const QPoint shift : {QPoint(-1, 0), {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {1, 1}, {-1, 1}, {1, -1}})
        painter.drawText(baseline + shift, name);
    painter.setPen(color);
    painter.drawText(baseline, name);
}

// Also those of the neighbours that may reach into the tile.
void forNamesInTile(const std::vector<Atlas::Name> &names, MapTile tile, auto draw)
{
    const QRectF reach = QRectF(0, 0, MapTile::side, MapTile::side).adjusted(-200, -24, 200, 24);
    const double middle = (tile.x + 0.5) / (1 << tile.zoom);
    for (const Atlas::Name &name : names) {
        if (!name.hasRoomAt(tile.zoom))
            continue;
        const QPointF point =
            pointInTile(name.position - QPointF(std::round(name.position.x() - middle), 0), tile);
        if (reach.contains(point))
            draw(name, point);
    }
}

QFont nameFont(int size, bool isBold)
{
    QFont font;
    font.setPixelSize(size);
    font.setWeight(isBold ? QFont::DemiBold : QFont::Normal);
    return font;
}

} // namespace

MapColors MapColors::of(MapStyle style)
{
    switch (style) {
    case MapStyle::Dark:
        return {0x16222f, 0x33383d, 0x3f5366, 0x737884, 0xdfe2e6, 0x9ea6b8, {36, 40, 45, 170}};
    case MapStyle::Satellite:
        return {0x0a0f2c, {}, {}, {255, 255, 255, 110}, Qt::white, 0xf2e9c9, {0, 0, 0, 110}};
    default:
        return {0xb4d6ea, 0xf4f1e8, 0x93bcd6, 0xb5a3b0, 0x33363b, 0x7d6a7c, {250, 248, 242, 170}};
    }
}

QImage atlasTiles::ground(const Atlas &atlas, MapTile tile, MapStyle style, double scale)
{
    if (style == MapStyle::Satellite)
        return satelliteTile(atlas.earth, tile, scale);
    const MapColors colors = MapColors::of(style);
    QImage image = emptyTile(scale, colors.sea);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(colors.coast, 0));
    painter.setBrush(colors.land);
    painter.drawPath(pathInTile(atlas.land, tile, 1.5));
    return image;
}

QImage atlasTiles::names(const Atlas &atlas, MapTile tile, MapStyle style, double scale)
{
    const MapColors colors = MapColors::of(style);
    QImage image = emptyTile(scale, Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPen borderPen(colors.border, tile.zoom < 5 ? 0.7 : 1.2, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
    painter.strokePath(pathInTile(atlas.borders, tile, 0), borderPen);

    painter.setFont(nameFont(tile.zoom < 4 ? 11 : 13, true));
    forNamesInTile(atlas.countries, tile, [&](const Atlas::Name &country, QPointF point) {
        drawHaloed(painter, point + QPointF(0, 4), country.text, colors.country, colors.halo);
    });
    forNamesInTile(atlas.towns, tile, [&](const Atlas::Name &town, QPointF point) {
        const bool isLarge = tile.zoom > 5 && town.thousands >= (tile.zoom < 8 ? 1000 : 100);
        const double radius = isLarge ? 3.5 : 2.5;
        painter.setPen(colors.halo);
        painter.setBrush(colors.town);
        painter.drawEllipse(point, radius, radius);
        painter.setFont(nameFont(isLarge ? 13 : 11, isLarge));
        drawHaloed(painter, point - QPointF(0, 7), town.text, colors.town, colors.halo);
    });
    return image;
}
