#pragma once

#include "Layer.h"

#include <memory>
#include <span>
#include <vector>

namespace KXImageIO {

// The order of the samples in the rows that a decoder delivers.
enum class PackedScanlineType {
    Layer = 0, // as the layer's planes
    BGR = 2, // blue, green, red and perhaps alpha
};

class RowSink;

// Where a reader writes the rows of a picture, from the top down, all planes of a pixel side by side. It
// turns the samples into those of the layer and hands them on, to the layer's tiles or to a resampling step.
//
// Integer samples use their type's whole range (a 4-bit grey arrives as 0 to 255, a 12-bit one as 0 to
// 65535); indices of a palette are written as they are. Rows beyond the last one are left out.
class FilterWriter {
public:
    ~FilterWriter();

    // T is uint8_t, uint16_t, uint32_t, float or double.
    template <typename T>
    void writeLine(std::span<const T> row, PackedScanlineType order = PackedScanlineType::Layer)
    {
        writeLines(row.data(), row.size_bytes(), 1, order);
    }
    template <typename T>
    void writeLine(const std::vector<T> &row, PackedScanlineType order = PackedScanlineType::Layer)
    {
        writeLine(std::span<const T>(row), order);
    }
    template <typename T>
    void writeLines(
        const T *rows, size_t rowBytes, int count, PackedScanlineType order = PackedScanlineType::Layer);

    // How many rows of the source have been written.
    int row() const { return m_row; }

private:
    friend class RescaleFactory;
    FilterWriter(const Layer &layer, KXSize source, std::unique_ptr<RowSink> sink);

    template <typename T, typename Stored> void convertRow(const T *row, PackedScanlineType order);
    template <typename T> void lookUpRow(const T *row);

    const KXSize m_source;
    const LayerFormat m_rowFormat;
    const LayerFormat m_format;
    const std::unique_ptr<RowSink> m_sink;
    std::vector<std::byte> m_converted; // one row in the layer's samples
    int m_row = 0;
};

} // namespace KXImageIO
