/*
 * Divides a layer into a grid and finds or makes the tile for each cell. Copies of the grid hold
 * the same shared pointers, so a use count above 1 means that tileToWrite must first replace the
 * tile by a duplicate.
 */
#include "TileManager.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace KXImageIO {

namespace {
// Rounds up: 1000 pixels at a side of 256 take 4 tiles. The wider type keeps the sum from
// overflowing.
int tilesAlong(int length, int side)
{
    return int((int64_t(length) + side - 1) / side);
}
} // namespace

// At 100,000 pixels of 16 bytes, a row takes 1.6 MB, so tiles are at most 41 rows high.
TileManager::TileManager(KXSize size, size_t pixelBytes, int tileSide)
    : m_size(size)
    , m_pixelBytes(pixelBytes)
    , m_tileWidth(tileSide)
    , m_tileHeight(int(std::clamp<size_t>(largestTileRow / (size.width * pixelBytes), 1, tileSide)))
    , m_columns(tilesAlong(size.width, tileSide))
    , m_tiles(size_t(m_columns) * tilesAlong(size.height, m_tileHeight))
{
}

KXRect TileManager::tileRect(int column, int row) const
{
    const int x = column * m_tileWidth;
    const int y = row * m_tileHeight;
    return {x, y, std::min(m_tileWidth, m_size.width - x), std::min(m_tileHeight, m_size.height - y)};
}

UsedTile TileManager::tileToWrite(int column, int row)
{
    TilePtr &tile = m_tiles[size_t(row) * m_columns + column];
    const size_t bytes = tileRect(column, row).size().area() * m_pixelBytes;
    if (!tile)
        tile = std::make_shared<Tile>(bytes);
    if (!isShared(column, row))
        return {*tile, true};
    // The old tile must outlive its use as the source, even if the other owners drop it meanwhile.
    const TilePtr before = std::exchange(tile, std::make_shared<Tile>(bytes));
    const UsedTile from(*before, false);
    UsedTile to(*tile, true);
    std::memcpy(to.pixels(), from.pixels(), bytes);
    return to;
}

UsedTile TileManager::tileToRead(int column, int row) const
{
    return {*tileAt(column, row), false};
}

size_t TileManager::ownBytes() const
{
    // Tiles not yet made have a use count of 0 and are not dereferenced.
    size_t bytes = 0;
    for (const TilePtr &tile : m_tiles)
        bytes += tile.use_count() == 1 ? tile->bytes() : 0;
    return bytes;
}

} // namespace KXImageIO
