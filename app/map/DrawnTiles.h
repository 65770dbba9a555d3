#pragma once

#include "RAOperationQueue.h"
#include "TileLayer.h"

#include <functional>

#include <QSet>

// Tiles that workers draw.
class DrawnTiles : public TileLayer {
    Q_OBJECT
public:
    explicit DrawnTiles(std::function<QImage(MapTile)> drawTile);

    void setWanted(const QList<MapTile> &tiles) override;

private:
    static constexpr int workers = 2;

    void drawNext();

    const std::function<QImage(MapTile)> m_drawTile;
    QList<MapTile> m_wanted;
    QSet<MapTile> m_inWork;
    RAOperationQueue m_queue{workers};
};
