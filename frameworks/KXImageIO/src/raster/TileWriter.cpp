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
    const int tileHeight = m_layer->m_tiles->tileHeight();
    for (int done = 0; done < count;) {
        if (m_row % tileHeight == 0)
            useTileRow(m_row / tileHeight);
        const int part = std::min(count - done, tileHeight - m_row % tileHeight);
        copyToTiles(rows + done * rowBytes, rowBytes, part);
        done += part;
        m_row += part;
    }
    m_layer->m_rowsWritten = m_row;
    if (m_row == m_layer->size().height)
        m_tiles.clear();
    if (m_next)
        m_next->write(rows, rowBytes, count);
}

void TileWriter::useTileRow(int tileRow)
{
    m_tiles.clear();
    for (int column = 0; column < m_layer->m_tiles->columns(); ++column)
        m_tiles.push_back(m_layer->m_tiles->tileToWrite(column, tileRow));
}

void TileWriter::copyToTiles(const std::byte *rows, size_t rowBytes, int count)
{
    const TileManager &manager = *m_layer->m_tiles;
    const int tileRow = m_row / manager.tileHeight();
    for (int column = 0; column < manager.columns(); ++column) {
        const size_t tileRowBytes = manager.tileRowBytes(column, tileRow);
        std::byte *to = m_tiles[column].pixels() + (m_row % manager.tileHeight()) * tileRowBytes;
        for (int y = 0; y < count; ++y)
            std::memcpy(to + y * tileRowBytes, rows + y * rowBytes, tileRowBytes);
        rows += tileRowBytes;
    }
}

} // namespace KXImageIO
