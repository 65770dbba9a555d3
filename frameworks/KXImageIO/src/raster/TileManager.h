#pragma once

#include "KXRect.h"
#include "TileCache.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace KXImageIO {

// Keeps the pixels of one layer in tiles, all planes of a pixel side by side. Tiles at the right and lower
// edge are as small as the picture ends there.
class TileManager {
public:
    static constexpr int tileSide = 512;
    // A row of tiles stays in memory while it is written. In very wide pictures it is therefore lower.
    static constexpr size_t largestTileRow = 64 * 1024 * 1024;

    TileManager(KXSize size, size_t pixelBytes);

    size_t pixelBytes() const { return m_pixelBytes; }
    int columns() const { return m_columns; }
    int tileHeight() const { return m_tileHeight; }
    KXRect tileRect(int column, int row) const;
    size_t tileRowBytes(int column, int row) const { return tileRect(column, row).width * m_pixelBytes; }

    // The first call for a tile must be one to write.
    UsedTile tileToWrite(int column, int row);
    UsedTile tileToRead(int column, int row) const;

private:
    const KXSize m_size;
    const size_t m_pixelBytes;
    const int m_columns;
    const int m_tileHeight;
    std::vector<std::unique_ptr<Tile>> m_tiles; // row by row, made when they are first written
};

} // namespace KXImageIO
