#pragma once

#include "MapRegion.h"

#include <QCache>
#include <QImage>
#include <QObject>

class QPainter;

// Tiles of one kind, as far as they are there. Painting never waits for one.
class TileLayer : public QObject {
    Q_OBJECT
public:
    // The most urgent first. Nothing else is made or fetched.
    virtual void setWanted(const QList<MapTile> &tiles) = 0;

    // The tile, or its part of an ancestor at most so many levels up. False when there is neither.
    bool draw(QPainter &painter, const MapRegion::PlacedTile &placed, int levels) const;

Q_SIGNALS:
    void changed();

protected:
    bool has(MapTile tile) const { return m_tiles.contains(tile); }
    void add(MapTile tile, const QImage &image);
    // Tiles that push each other out would be made for ever; many more than are wanted only fill the memory.
    void makeRoomFor(const QList<MapTile> &wanted);

private:
    QCache<MapTile, QImage> m_tiles;
};
