#include "TileLayer.h"

#include <algorithm>

#include <QPainter>

bool TileLayer::draw(QPainter &painter, const MapRegion::PlacedTile &placed, int levels) const
{
    const MapTile tile = placed.tile;
    for (int level = 0; level <= std::min(levels, tile.zoom); ++level) {
        if (const QImage *image = m_tiles.object(tile.ancestor(level))) {
            const int parts = 1 << level;
            const QSizeF size = QSizeF(image->size()) / parts;
            const QPointF corner(tile.x % parts * size.width(), tile.y % parts * size.height());
            painter.drawImage(placed.frame, *image, {corner, size});
            return true;
        }
    }
    return false;
}

void TileLayer::add(MapTile tile, const QImage &image)
{
    m_tiles.insert(tile, new QImage(image));
    Q_EMIT changed();
}

// Those of the zoom before stand in meanwhile.
void TileLayer::makeRoomFor(const QList<MapTile> &wanted)
{
    constexpr int spareTiles = 32;
    m_tiles.setMaxCost(2 * wanted.size() + spareTiles);
}
