#include "TileManager.h"

#include <algorithm>

namespace KXImageIO {

namespace {
int tilesAlong(int length, int side)
{
    return int((int64_t(length) + side - 1) / side);
}
} // namespace

TileManager::TileManager(KXSize size, size_t pixelBytes)
    : m_size(size)
    , m_pixelBytes(pixelBytes)
    , m_columns(tilesAlong(size.width, tileSide))
    , m_tileHeight(int(std::clamp<size_t>(largestTileRow / (size.width * pixelBytes), 1, tileSide)))
    , m_tiles(size_t(m_columns) * tilesAlong(size.height, m_tileHeight))
{
}

KXRect TileManager::tileRect(int column, int row) const
{
    const int x = column * tileSide;
    const int y = row * m_tileHeight;
    return {x, y, std::min(tileSide, m_size.width - x), std::min(m_tileHeight, m_size.height - y)};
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
