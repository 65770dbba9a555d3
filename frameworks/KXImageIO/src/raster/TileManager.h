#pragma once

#include "KXRect.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace KXImageIO {

// Keeps the pixels of one layer in tiles, all planes of a pixel side by side. Tiles at the right and lower
// edge are as small as the picture ends there.
class TileManager {
public:
    static constexpr int tileSide = 512;

    TileManager(KXSize size, size_t pixelBytes);

    size_t pixelBytes() const { return m_pixelBytes; }
    int columns() const { return m_columns; }
    KXRect tileRect(int column, int row) const;
    size_t tileRowBytes(int column, int row) const { return tileRect(column, row).width * m_pixelBytes; }

    std::byte *tile(int column, int row);

private:
    const KXSize m_size;
    const size_t m_pixelBytes;
    const int m_columns;
    std::vector<std::unique_ptr<std::byte[]>> m_tiles;
};

} // namespace KXImageIO
