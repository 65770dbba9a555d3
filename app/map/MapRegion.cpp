#include "MapRegion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QLineF>
#include <QtMath>

namespace {

constexpr double fullTurn = 2 * std::numbers::pi;
constexpr double equator = 40'075'016.686; // metres

QPointF onEarth(QPointF position)
{
    return {position.x() - std::floor(position.x()), std::clamp(position.y(), 0.0, 1.0)};
}

} // namespace

QPointF positionOf(const GeoLocation &location)
{
    const double latitude = qDegreesToRadians(std::clamp(location.latitude, -90.0, 90.0));
    const double y = 0.5 - std::asinh(std::tan(latitude)) / fullTurn;
    return {location.longitude / 360 + 0.5, std::clamp(y, 0.0, 1.0)};
}

GeoLocation locationAt(QPointF position)
{
    position = onEarth(position);
    return {
        qRadiansToDegrees(std::atan(std::sinh((0.5 - position.y()) * fullTurn))), position.x() * 360 - 180};
}

// On whole points, so that tiles are copied and not resampled.
QPointF MapRegion::origin() const
{
    return (middle() - centre * worldSide()).toPoint();
}

QPointF MapRegion::positionAt(QPointF point) const
{
    return centre + (point - middle()) / worldSide();
}

QPointF MapRegion::pointOf(QPointF position) const
{
    position.rx() -= std::round(position.x() - centre.x());
    return origin() + position * worldSide();
}

double MapRegion::metresPerPoint() const
{
    return equator * std::cos(qDegreesToRadians(locationAt(centre).latitude)) / worldSide();
}

std::vector<MapRegion::PlacedTile> MapRegion::tiles() const
{
    constexpr int side = MapTile::side;
    const QPointF corner = origin();
    const int count = 1 << zoom;
    std::vector<PlacedTile> tiles;
    for (int y = std::max(0, qFloor(-corner.y() / side)); y < count && corner.y() + y * side < size.height();
         ++y) {
        for (int x = qFloor(-corner.x() / side); corner.x() + x * side < size.width(); ++x)
            tiles.push_back(
                {{zoom, x & (count - 1), y}, {corner + QPointF(x, y) * side, QSizeF(side, side)}});
    }
    std::ranges::sort(
        tiles, {}, [this](const PlacedTile &tile) { return QLineF(tile.frame.center(), middle()).length(); });
    return tiles;
}

MapRegion MapRegion::centredOn(QPointF position) const
{
    return {onEarth(position), zoom, size};
}

MapRegion MapRegion::movedBy(QPointF points) const
{
    return centredOn(centre - points / worldSide());
}

MapRegion MapRegion::zoomedTo(int newZoom, QPointF fixedPoint) const
{
    const MapRegion zoomed{positionAt(fixedPoint), std::clamp(newZoom, 0, highestZoom), size};
    return zoomed.movedBy(fixedPoint - middle());
}

// Leaves out the widest gap between them, which need not be at the date line.
MapRegion MapRegion::showing(const QList<QPointF> &positions, int closestZoom) const
{
    constexpr int margins = 100;
    if (positions.isEmpty())
        return *this;
    QList<QPointF> sorted = positions;
    std::ranges::sort(sorted, {}, &QPointF::x);
    double west = sorted.first().x();
    double width = sorted.last().x() - west;
    for (qsizetype i = 1; i < sorted.size(); ++i) {
        if (const double rest = 1 - (sorted[i].x() - sorted[i - 1].x()); rest < width) {
            west = sorted[i].x();
            width = rest;
        }
    }
    const auto [north, south] = std::ranges::minmax(positions, {}, &QPointF::y);
    MapRegion region{{}, closestZoom, size};
    while (region.zoom > 0
        && (width * region.worldSide() > size.width() - margins
            || (south.y() - north.y()) * region.worldSide() > size.height() - margins))
        --region.zoom;
    return region.centredOn({west + width / 2, (north.y() + south.y()) / 2});
}
