#include "TileWriter.h"

#include "TileManager.h"

#include <algorithm>
#include <cstring>

namespace KXImageIO {

TileWriter::TileWriter(std::shared_ptr<Layer> layer, std::unique_ptr<RowSink> next)
    : m_layer(std::move(layer))
    , m_next(std::move(next))
{
}

TileWriter::~TileWriter() = default;

void TileWriter::write(const std::byte *rows, size_t rowBytes, int count)
{
    TileManager &tiles = *m_layer->m_tiles;
    for (int done = 0; done < count;) {
        const int tileRow = m_row / TileManager::tileSide;
        const int rowInTile = m_row % TileManager::tileSide;
        const int part = std::min(count - done, TileManager::tileSide - rowInTile);
        for (int column = 0; column < tiles.columns(); ++column) {
            const size_t tileRowBytes = tiles.tileRowBytes(column, tileRow);
            const std::byte *from =
                rows + done * rowBytes + size_t(column) * TileManager::tileSide * tiles.pixelBytes();
            std::byte *to = tiles.tile(column, tileRow) + rowInTile * tileRowBytes;
            for (int y = 0; y < part; ++y)
                std::memcpy(to + y * tileRowBytes, from + y * rowBytes, tileRowBytes);
        }
        done += part;
        m_row += part;
    }
    m_layer->m_rowsWritten = m_row;
    if (m_next)
        m_next->write(rows, rowBytes, count);
}

} // namespace KXImageIO
