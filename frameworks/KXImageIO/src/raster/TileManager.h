#pragma once

#include "KXRect.h"
#include "TileCache.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace KXImageIO {

// Keeps the pixels of one layer in tiles, all planes of a pixel side by side. Tiles at the right and lower
// edge are as small as the picture ends there. A copy shares all tiles until they are written.
class TileManager {
public:
    // A row of tiles stays in memory while it is written. In very wide pictures it is therefore lower.
    static constexpr size_t largestTileRow = 64 * 1024 * 1024;

    TileManager(KXSize size, size_t pixelBytes, int tileSide);

    size_t pixelBytes() const { return m_pixelBytes; }
    int tileWidth() const { return m_tileWidth; }
    int tileHeight() const { return m_tileHeight; }
    KXRect tileRect(int column, int row) const;

    // The first call for a tile must be one to write.
    UsedTile tileToWrite(int column, int row);
    UsedTile tileToRead(int column, int row) const;
    bool isShared(int column, int row) const { return tileAt(column, row).use_count() > 1; }
    // What the tiles take that are not shared.
    size_t ownBytes() const;

private:
    using TilePtr = std::shared_ptr<Tile>;
    const TilePtr &tileAt(int column, int row) const { return m_tiles[size_t(row) * m_columns + column]; }

    const KXSize m_size;
    const size_t m_pixelBytes;
    const int m_tileWidth;
    const int m_tileHeight;
    const int m_columns;
    std::vector<TilePtr> m_tiles; // row by row, made when they are first written
};

} // namespace KXImageIO
