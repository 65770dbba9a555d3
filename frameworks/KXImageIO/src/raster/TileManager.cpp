#include "TileManager.h"

#include <algorithm>

namespace KXImageIO {

namespace {
int tilesAlong(int length)
{
    return (length + TileManager::tileSide - 1) / TileManager::tileSide;
}
} // namespace

TileManager::TileManager(KXSize size, size_t pixelBytes)
    : m_size(size)
    , m_pixelBytes(pixelBytes)
    , m_columns(tilesAlong(size.width))
    , m_tiles(size_t(m_columns) * tilesAlong(size.height))
{
}

KXRect TileManager::tileRect(int column, int row) const
{
    const int x = column * tileSide;
    const int y = row * tileSide;
    return {x, y, std::min(tileSide, m_size.width - x), std::min(tileSide, m_size.height - y)};
}

UsedTile TileManager::tileToWrite(int column, int row)
{
    auto &tile = m_tiles[size_t(row) * m_columns + column];
    if (!tile)
        tile = std::make_unique<Tile>(tileRect(column, row).size().area() * m_pixelBytes);
    return {*tile, true};
}

UsedTile TileManager::tileToRead(int column, int row) const
{
    return {*m_tiles[size_t(row) * m_columns + column], false};
}

} // namespace KXImageIO
