#include "MapPins.h"

#include "MapRegion.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

constexpr double clusterReach = 40; // points

// Finds the nearest pin within reach among those of nine cells, which go round the world.
class PinGrid {
public:
    explicit PinGrid(int zoom)
        : m_reach(clusterReach / MapTile{zoom}.worldSide())
        , m_columns(int(1 / m_reach))
    {
    }

    // The index of that pin, or the new one, which is filed then.
    int pinFor(QPointF position, int newPin)
    {
        int nearest = newPin;
        double least = m_reach;
        for (int neighbour = 0; neighbour < 9; ++neighbour) {
            const auto [first, end] =
                m_pins.equal_range(cellOf(position, neighbour % 3 - 1, neighbour / 3 - 1));
            for (auto pin = first; pin != end; ++pin) {
                const QPointF way = pin->first - position;
                if (const double distance = std::hypot(std::remainder(way.x(), 1), way.y());
                    distance < least) {
                    least = distance;
                    nearest = pin->second;
                }
            }
        }
        if (nearest == newPin)
            m_pins.insert(cellOf(position, 0, 0), {position, newPin});
        return nearest;
    }

private:
    std::pair<int, int> cellOf(QPointF position, int right, int down) const
    {
        return {(int(position.x() * m_columns) + right + m_columns) % m_columns,
            int(position.y() * m_columns) + down};
    }

    const double m_reach;
    const int m_columns;
    QMultiHash<std::pair<int, int>, std::pair<QPointF, int>> m_pins;
};

} // namespace

MapPins::MapPins(const Places &places, std::optional<int> clusterZoom)
{
    PinGrid grid(clusterZoom.value_or(0));
    std::map<std::pair<float, float>, int> pinsByPlace; // as exact as places are stored
    for (const auto &[image, place] : places) {
        if (!(std::abs(place.latitude) <= 90 && std::abs(place.longitude) <= 360))
            continue; // anybody may have written the attribute
        const QPointF position = positionOf({place.latitude, std::remainder(place.longitude, 360)});
        const int newPin = int(m_pins.size());
        const auto [filed, isNew] =
            pinsByPlace.try_emplace({float(place.latitude), float(place.longitude)}, newPin);
        if (isNew && clusterZoom)
            filed->second = grid.pinFor(position, newPin);
        if (filed->second == newPin)
            m_pins.append({position, {}});
        m_pins[filed->second].images.append(image);
        m_entries[image->fsRef()].position = position;
    }
    std::ranges::stable_sort(m_pins, {}, [](const Pin &pin) { return pin.position.y(); });
    for (int index = 0; index < m_pins.size(); ++index) {
        for (const auto &image : m_pins.at(index).images)
            m_entries[image->fsRef()].pin = index;
    }
}

std::optional<QPointF> MapPins::positionOfImage(const IVImage &image) const
{
    const Entry entry = m_entries.value(image.fsRef());
    return entry.pin < 0 ? std::nullopt : std::optional(entry.position);
}
