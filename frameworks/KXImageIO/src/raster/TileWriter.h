#pragma once

#include "Layer.h"
#include "RowSink.h"
#include "TileCache.h"

#include <memory>
#include <vector>

namespace KXImageIO {

// Puts the rows of a part of a layer, or of all of it, into its tiles, then hands them to the next step while
// they are still in the processor's cache. A tile that the layer shares becomes its own where it changes.
class TileWriter : public RowSink {
public:
    TileWriter(std::shared_ptr<Layer> layer, const KXRect &part, std::unique_ptr<RowSink> next);
    ~TileWriter() override;

    void write(const std::byte *rows, size_t rowBytes, int count) override;

private:
    struct Column {
        UsedTile tile;
        bool isShared;
    };

    void useTileRow(int tileRow);
    void copyToTiles(const std::byte *rows, size_t rowBytes, int count);

    const std::shared_ptr<Layer> m_layer;
    const KXRect m_part;
    const std::unique_ptr<RowSink> m_next;
    std::vector<Column> m_columns; // the tiles that the present row crosses
    int m_row;
};

} // namespace KXImageIO
