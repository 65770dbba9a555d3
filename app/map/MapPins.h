#pragma once

#include "IVImage.h"

#include <optional>
#include <utility>

#include <QHash>
#include <QPointF>

// The pins of a map at one moment: one for each place, or for places near each other. Each image is in one.
class MapPins {
public:
    struct Pin {
        QPointF position; // of its first image
        ImageList images;
    };
    using Places = QList<std::pair<std::shared_ptr<IVImage>, GeoLocation>>;

    MapPins() = default;
    // With a zoom, places that are close at that zoom share a pin.
    MapPins(const Places &places, std::optional<int> clusterZoom);

    const QList<Pin> &pins() const { return m_pins; } // from north to south, as they are painted
    int indexOf(const IVImage &image) const { return m_entries.value(image.fsRef()).pin; } // or -1
    std::optional<QPointF> positionOfImage(const IVImage &image) const; // its own, not its cluster's

private:
    struct Entry {
        int pin = -1;
        QPointF position;
    };

    QList<Pin> m_pins;
    QHash<KXFSRef, Entry> m_entries;
};
