#pragma once

#include "Layer.h"
#include "RowSink.h"
#include "TileCache.h"

#include <memory>
#include <vector>

namespace KXImageIO {

// Puts rows into the tiles of a layer of the same size, then hands them to the next step while they are still
// in the processor's cache.
class TileWriter : public RowSink {
public:
    explicit TileWriter(std::shared_ptr<Layer> layer, std::unique_ptr<RowSink> next = nullptr);
    ~TileWriter() override;

    void write(const std::byte *rows, size_t rowBytes, int count) override;

private:
    void useTileRow(int tileRow);
    void copyToTiles(const std::byte *rows, size_t rowBytes, int count);

    const std::shared_ptr<Layer> m_layer;
    const std::unique_ptr<RowSink> m_next;
    std::vector<UsedTile> m_tiles; // those that the present row crosses
    int m_row = 0;
};

} // namespace KXImageIO
