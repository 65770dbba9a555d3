#pragma once

#include "Layer.h"

#include <memory>
#include <span>

namespace KXImageIO {

// The order of the samples in the rows that a decoder delivers.
enum class PackedScanlineType {
    Layer = 0, // as the layer's planes
    Reversed = 1, // alpha, blue, green, red
    BGR = 2, // blue, green, red and perhaps alpha
};

// The sink into which a reader writes the rows of a picture, from the top down, all planes of a pixel side by
// side. It converts the samples to those of its layer and, in its subclasses, resamples them on the way.
//
// Integer samples use their type's whole range (a 4-bit grey arrives as 0 to 255, a 12-bit one as 0 to
// 65535); indices of a palette are written as they are.
class FilterWriter {
public:
    virtual ~FilterWriter();

    // T is uint8_t, uint16_t, uint32_t, float or double.
    template <typename T>
    void writeLine(std::span<const T> row, PackedScanlineType order = PackedScanlineType::Layer)
    {
        writeLines(row.data(), row.size_bytes(), 1, order);
    }
    template <typename T>
    void writeLines(const T *rows, size_t rowBytes, int count, PackedScanlineType order = PackedScanlineType::Layer);

    // How many rows of the source have been written.
    int row() const { return m_row; }

protected:
    FilterWriter(std::shared_ptr<Layer> layer, KXSize source);

    int m_row = 0;
};

} // namespace KXImageIO
