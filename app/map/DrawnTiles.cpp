#include "DrawnTiles.h"

#include "onMainThread.h"

DrawnTiles::DrawnTiles(std::function<QImage(MapTile)> drawTile)
    : m_drawTile(std::move(drawTile))
{
}

void DrawnTiles::setWanted(const QList<MapTile> &tiles)
{
    m_wanted = tiles;
    makeRoomFor(tiles);
    drawNext();
}

void DrawnTiles::drawNext()
{
    while (!m_wanted.isEmpty() && m_inWork.size() < 2 * workers) {
        const MapTile tile = m_wanted.takeFirst();
        if (has(tile) || m_inWork.contains(tile))
            continue;
        m_inWork.insert(tile);
        m_queue.addOperation([this, tile](const std::stop_token &) {
            onMainThread(this, [this, tile, image = m_drawTile(tile)] {
                m_inWork.remove(tile);
                add(tile, image);
                drawNext();
            });
        });
    }
}
