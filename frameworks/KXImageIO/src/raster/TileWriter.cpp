/*
 * Copies incoming rows into the tiles they cross, cutting each batch where a row of tiles ends.
 * m_row is the next row in the layer, not in the part, and m_columns holds the tiles at that
 * height in memory. Shared tiles are first only compared, and replaced by own ones at the first
 * row that differs. The whole batch then goes on to the next step.
 */
#include "TileWriter.h"

#include "TileManager.h"

#include <algorithm>
#include <cstring>

namespace KXImageIO {

TileWriter::TileWriter(std::shared_ptr<Layer> layer, const KXRect &part, std::unique_ptr<RowSink> next)
    : m_layer(std::move(layer))
    , m_part(part)
    , m_next(std::move(next))
    , m_row(part.y)
{
}

TileWriter::~TileWriter() = default;

void TileWriter::write(const std::byte *rows, size_t rowBytes, int count)
{
    const int tileHeight = m_layer->m_tiles->tileHeight();
    for (int done = 0; done < count;) {
        // A part may begin inside a row of tiles. With tiles 256 high and a part from row 300, the
        // second row of tiles is taken, and at most 212 rows go into it.
        if (m_columns.empty() || m_row % tileHeight == 0)
            useTileRow(m_row / tileHeight);
        const int part = std::min(count - done, tileHeight - m_row % tileHeight);
        copyToTiles(rows + done * rowBytes, rowBytes, part);
        done += part;
        m_row += part;
    }
    // The part is complete, so its tiles are let go. The layer then counts as written down to its
    // lower edge, even if the part ends above it.
    if (m_row == m_part.y + m_part.height) {
        m_columns.clear();
        m_layer->m_rowsWritten = m_layer->size().height;
    } else if (!m_layer->m_isCopy) {
        m_layer->m_rowsWritten = m_row;
    }
    if (m_next)
        m_next->write(rows, rowBytes, count);
}

void TileWriter::useTileRow(int tileRow)
{
    TileManager &manager = *m_layer->m_tiles;
    const int side = manager.tileWidth();
    // Lets go of the previous tiles before taking the next, so that two rows of tiles need not be
    // in memory together.
    m_columns.clear();
    for (int column = m_part.x / side; column * side < m_part.x + m_part.width; ++column) {
        const bool isShared = manager.isShared(column, tileRow);
        m_columns.push_back(
            {isShared ? manager.tileToRead(column, tileRow) : manager.tileToWrite(column, tileRow),
                isShared});
    }
}

void TileWriter::copyToTiles(const std::byte *rows, size_t rowBytes, int count)
{
    TileManager &manager = *m_layer->m_tiles;
    const int tileRow = m_row / manager.tileHeight();
    int index = m_part.x / manager.tileWidth();
    for (Column &column : m_columns) {
        const KXRect tile = manager.tileRect(index, tileRow);
        const int left = std::max(m_part.x, tile.x);
        const int right = std::min(m_part.x + m_part.width, tile.x + tile.width);
        const size_t bytes = size_t(right - left) * manager.pixelBytes();
        const size_t tileRowBytes = size_t(tile.width) * manager.pixelBytes();
        const size_t offset =
            size_t(m_row - tile.y) * tileRowBytes + size_t(left - tile.x) * manager.pixelBytes();

        int y = 0;
        // Asks for the pixels each time, since the column may get another tile below.
        const auto place = [&] { return column.tile.pixels() + offset + size_t(y) * tileRowBytes; };
        while (column.isShared && y < count && std::memcmp(place(), rows + y * rowBytes, bytes) == 0)
            ++y;
        // The new tile begins as a copy of the shared one, so the equal rows skipped above are
        // already in it.
        if (column.isShared && y < count)
            column = {manager.tileToWrite(index, tileRow), false};
        for (; y < count; ++y)
            std::memcpy(place(), rows + y * rowBytes, bytes);
        // Moves right to the next tile's first pixel; rowBytes still leads from there to the row
        // below.
        rows += bytes;
        ++index;
    }
}

} // namespace KXImageIO
