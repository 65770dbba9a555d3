#pragma once

#include "Atlas.h"
#include "MapRegion.h"

#include <QColor>

enum class MapStyle { Light, Dark, Satellite };

struct MapColors {
    QColor sea, land, coast, border, town, country, halo;

    static MapColors of(MapStyle style);
};

// Tiles drawn from the atlas, on any thread. The scale is device pixels a point.
namespace atlasTiles {

QImage ground(const Atlas &atlas, MapTile tile, MapStyle style, double scale);
QImage names(const Atlas &atlas, MapTile tile, MapStyle style, double scale); // and borders; transparent

} // namespace atlasTiles
