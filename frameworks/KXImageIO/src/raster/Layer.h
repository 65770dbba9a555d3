#pragma once

#include "KXRect.h"
#include "LayerFormat.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace KXImageIO {

class TileManager;

// One set of pixels, kept in tiles that may rest in the swap file. One thread writes its rows from the top
// down; any number of others read it meanwhile. Rows that have not arrived are zero.
class Layer {
public:
    static constexpr int largestTile = 512;

    // Small tiles let copies share more.
    Layer(KXSize size, LayerFormat format, int tileSide = largestTile);
    // Begins as the same picture, of which a part may then be written. Tiles that stay as they are take no
    // memory of their own. Nothing can be read before the part is complete.
    Layer(const Layer &before);
    ~Layer();

    KXSize size() const { return m_size; }
    // As the layer holds its samples. A palette is replaced by its colours: the format given with one, and
    // rows of indices written, answer bytes in one grey plane or three planes of RGB, with alpha where an
    // entry has some. The colour model is never ByPlanes.
    const LayerFormat &format() const { return m_format; }

    int rowsWritten() const { return m_rowsWritten; }
    bool isComplete() const { return m_rowsWritten >= m_size.height; }
    int tileSide() const;
    // Of the pixels that it shares with no other layer.
    size_t ownBytes() const;

    // Four samples a pixel: red, green, blue and straight alpha, or the four inks of a CMYK layer. Grey is
    // repeated; a converter is applied. Rows that have not arrived are transparent. The rectangle counts from
    // the layer's first pixel; what lies outside is left alone.
    void copyToRGBA(uint8_t *pixels, const KXRect &rect, size_t rowBytes) const;
    void copyToRGBA(float *pixels, const KXRect &rect, size_t rowBytes) const;

    // The samples as they are stored, plane after plane a pixel. T is uint8_t, uint16_t or float.
    template <typename T> void copyToPacked(T *samples, const KXRect &rect, size_t rowBytes) const;

    // A smaller or larger copy: bytes for integer samples, floats for all others. The caller waits for it.
    std::shared_ptr<Layer> rescale(KXSize size) const;

private:
    friend class FilterWriter;
    friend class TileWriter;

    template <typename Sample>
    void copyToRGBASamples(Sample *pixels, const KXRect &rect, size_t rowBytes) const;
    // Calls convert(pixels, count, target) for each run of pixels within a tile.
    template <typename Sample, typename Convert>
    void copyRuns(Sample *samples, int planes, const KXRect &rect, size_t rowBytes, Convert convert) const;

    const KXSize m_size;
    const LayerFormat m_rowFormat; // of the rows that are written
    const LayerFormat m_format;
    const bool m_isCopy;
    std::unique_ptr<TileManager> m_tiles;
    std::atomic<int> m_rowsWritten = 0;
};

} // namespace KXImageIO
