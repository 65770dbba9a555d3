#pragma once

#include "Edits.h"

#include <vector>

#include <QHashFunctions>
#include <QList>
#include <QPointF>
#include <QRectF>

// A position is a place in Web Mercator: x from 0 at the date line to 1, y from 0 in the north to 1.
QPointF positionOf(const GeoLocation &location);
GeoLocation locationAt(QPointF position); // of any position: the world repeats sideways and ends at 85.05°

// One of the squares that the world is cut into at a zoom.
struct MapTile {
    static constexpr int side = 256; // points

    int zoom = 0;
    int x = 0;
    int y = 0;

    bool operator==(const MapTile &) const = default;
    MapTile ancestor(int levels) const { return {zoom - levels, x >> levels, y >> levels}; }
    double worldSide() const { return double(side) * (1 << zoom); }
    friend size_t qHash(const MapTile &tile, size_t seed = 0)
    {
        return qHashMulti(seed, tile.zoom, tile.x, tile.y);
    }
};

// What a view shows of the world. Points are the view's.
struct MapRegion {
    static constexpr int highestZoom = 19;
    struct PlacedTile {
        MapTile tile;
        QRectF frame;
    };

    QPointF centre{0.5, 0.5}; // a position
    int zoom = 2;
    QSize size;

    bool operator==(const MapRegion &) const = default;
    double worldSide() const { return MapTile{zoom}.worldSide(); }
    QPointF positionAt(QPointF point) const;
    QPointF pointOf(QPointF position) const; // the one nearest to the middle, where the world repeats
    double metresPerPoint() const; // in the middle
    std::vector<PlacedTile> tiles() const; // those in sight, from the middle outwards

    MapRegion centredOn(QPointF position) const;
    MapRegion movedBy(QPointF points) const; // as the hand moves it
    MapRegion zoomedTo(int newZoom, QPointF fixedPoint) const;
    MapRegion showing(const QList<QPointF> &positions, int closestZoom) const;
    QPointF middle() const { return QRectF({}, size).center(); }

private:
    QPointF origin() const;
};
