/*
 * Copies rectangles out of a layer's tiles, as RGBA or as stored, and makes rescaled layers. Both
 * kinds of copy pick the stored sample type first and then go through copyRuns, which cuts the
 * rectangle into runs that lie within one tile and hands each to a conversion. The row count that
 * the writing thread advances decides which rows are read from tiles and which are filled with
 * zeros. Rescaling reads through the same path, in batches, and feeds a writer on a new layer.
 */
#include "Layer.h"

#include "BitmapConverter.h"
#include "RescaleFactory.h"
#include "Samples.h"
#include "TileManager.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <stdexcept>
#include <vector>

namespace KXImageIO {

namespace {

// Alpha is taken off first: two planes with alpha are grey, four with alpha are RGB, and four
// without are CMYK.
ColorModel modelByPlanes(const LayerFormat &format)
{
    const int colors = format.planes - format.alpha;
    if (colors < 3)
        return ColorModel::Grey;
    return format.planes == 4 && !format.alpha ? ColorModel::CMYK : ColorModel::RGB;
}

// The format of the pixels in the tiles, as opposed to that of the rows written. Without a palette
// only the colour model can change.
LayerFormat storedFormat(LayerFormat format)
{
    if (format.palette) {
        const auto isGrey = [](const Color &color) {
            return color.red == color.green && color.green == color.blue;
        };
        const auto isOpaque = [](const Color &color) { return color.alpha == 255; };
        const bool grey = std::ranges::all_of(*format.palette, isGrey);
        // Alpha may come from a plane beside the index or from the entries. A single plane is the
        // index itself, so the alpha flag counts for nothing there. A palette with a red and a
        // half transparent entry gives four planes.
        format.alpha = (format.alpha && format.planes > 1) || !std::ranges::all_of(*format.palette, isOpaque);
        format.planes = (grey ? 1 : 3) + format.alpha;
        format.type = BitmapType::UInt8;
        format.colorModel = grey ? ColorModel::Grey : ColorModel::RGB;
        format.palette.reset();
    }
    if (format.colorModel == ColorModel::ByPlanes)
        format.colorModel = modelByPlanes(format);
    return format;
}

// What each pixel's samples mean when they become four.
struct PixelLayout {
    explicit PixelLayout(const LayerFormat &format)
        : planes(format.planes)
        , inks(format.colorModel == ColorModel::CMYK && format.planes >= 4)
        , grey(format.planes - format.alpha < 3)
        , alpha(format.alpha && format.planes > 1)
    {
    }

    // Samples a pixel in the source, by which the reading position advances; extra planes are
    // skipped.
    int planes;
    bool inks;
    bool grey;
    bool alpha;
};

// Writes count * 4 samples. The fourth is black ink, alpha or, where the layout has neither, a
// full sample.
template <typename Sample>
void spreadToFour(const Sample *from, int count, const PixelLayout &layout, Sample *to)
{
    const bool hasFourth = layout.inks || layout.alpha;
    // The samples already lie as wanted. Four planes with neither ink nor alpha don't qualify,
    // since their fourth must be replaced by a full sample.
    if (layout.planes == 4 && hasFourth) {
        std::copy_n(from, size_t(count) * 4, to);
        return;
    }
    if (layout.planes == 3 && !layout.alpha) {
        // Copying four samples at once is quicker; alpha replaces the next pixel's. The last pixel has no
        // next one.
        for (; count > 1; --count, from += 3, to += 4) {
            std::copy_n(from, 4, to);
            to[3] = fullSample<Sample>;
        }
    }
    // Serves the last pixel left over by the loop above and all pixels of the other layouts. Grey
    // 200 with alpha 50 becomes 200, 200, 200, 50, as both colour offsets are 0 and last is 1.
    const int green = layout.grey ? 0 : 1;
    const int blue = layout.grey ? 0 : 2;
    const int last = layout.inks ? 3 : layout.planes - 1;
    withPlanes(layout.planes, [&](auto planes) {
        for (int x = 0; x < count; ++x, from += planes, to += 4) {
            const Sample pixel[] = {
                from[0], from[green], from[blue], hasFourth ? from[last] : fullSample<Sample>};
            std::copy_n(pixel, 4, to);
        }
    });
}

// The converter sees colours only: three samples a pixel.
void convertColors(const BitmapConverter &converter, std::span<float> rgba)
{
    // The fourth sample of each pixel is never copied out or back, so alpha passes by the
    // converter unchanged.
    const size_t count = rgba.size() / 4;
    std::vector<float> colors(count * 3);
    for (size_t x = 0; x < count; ++x)
        std::copy_n(&rgba[x * 4], 3, &colors[x * 3]);
    converter.convert(colors.data(), count);
    for (size_t x = 0; x < count; ++x)
        std::copy_n(&colors[x * 3], 3, &rgba[x * 4]);
}

// One run of pixels within a tile.
template <typename Stored, typename Sample>
void convertToRGBA(const Stored *from, int count, const LayerFormat &format, Sample *to)
{
    const PixelLayout layout(format);
    // With equal types and no converter the samples can go straight to the target, without a
    // buffer between.
    if constexpr (std::same_as<Sample, Stored>) {
        if (!format.converter) {
            spreadToFour(from, count, layout, to);
            return;
        }
    }
    const size_t samples = size_t(count) * 4;
    // This buffer has a fixed size, so count must not exceed largestTile. Runs never cross a
    // tile's edge, which is why the caller can't pass a whole row of the picture.
    std::array<Stored, Layer::largestTile * 4> spread;
    spreadToFour(from, count, layout, spread.data());
    if (!format.converter) {
        std::transform(spread.data(), spread.data() + samples, to, convertedSample<Sample, Stored>);
        return;
    }
    // The converter works on floats, so the samples are brought to the target type only after it,
    // and its result is rounded at most once.
    std::array<float, Layer::largestTile * 4> colors;
    std::transform(spread.data(), spread.data() + samples, colors.data(), convertedSample<float, Stored>);
    convertColors(*format.converter, {colors.data(), samples});
    std::transform(colors.data(), colors.data() + samples, to, convertedSample<Sample, float>);
}

} // namespace

// m_format is made from m_rowFormat because format has been moved from by then; this depends on
// the order in which the class declares the two.
Layer::Layer(KXSize size, LayerFormat format, int tileSide)
    : m_size(size)
    , m_rowFormat(std::move(format))
    , m_format(storedFormat(m_rowFormat))
    , m_isCopy(false)
{
    if (size.isEmpty() || m_rowFormat.planes < 1)
        throw std::invalid_argument("a layer needs pixels");
    // Sized by the stored format, so a paletted picture takes the room of its colours, not of its
    // indices.
    m_tiles = std::make_unique<TileManager>(size, storedPixelBytes(m_format), tileSide);
}

// m_rowsWritten is not taken over but starts at 0. Until it rises, copies out of the new layer
// give zeros even where shared tiles hold pixels.
Layer::Layer(const Layer &before)
    : m_size(before.m_size)
    , m_rowFormat(before.m_rowFormat)
    , m_format(before.m_format)
    , m_isCopy(true)
    , m_tiles(std::make_unique<TileManager>(*before.m_tiles))
{
}

// Defined here because the unique_ptr needs the complete TileManager to delete it.
Layer::~Layer() = default;

int Layer::tileSide() const
{
    return m_tiles->tileWidth();
}

size_t Layer::ownBytes() const
{
    return m_tiles->ownBytes();
}

// With tiles 512 wide, columns 500 to 599 are split into a run of 12 pixels and one of 88.
template <typename Sample, typename Convert>
void Layer::copyRuns(Sample *samples, int planes, const KXRect &rect, size_t rowBytes, Convert convert) const
{
    const int left = std::max(rect.x, 0);
    const int top = std::max(rect.y, 0);
    // Added in 64 bits, since x + width may exceed an int. A rectangle wholly outside the layer
    // ends up with right at or before left and copies nothing.
    const int right = int(std::min<int64_t>(int64_t(rect.x) + rect.width, m_size.width));
    const int bottom = int(std::min<int64_t>(int64_t(rect.y) + rect.height, m_size.height));
    if (left >= right || top >= bottom)
        return;
    // Read once, as the writing thread may raise it meanwhile. The test for the tile and the test
    // for each row must see the same number: a row below it then implies that its tile was
    // fetched.
    const int written = m_rowsWritten;
    const int tileWidth = m_tiles->tileWidth();
    const int tileHeight = m_tiles->tileHeight();
    for (int row = top / tileHeight; row * tileHeight < bottom; ++row) {
        for (int column = left / tileWidth; column * tileWidth < right; ++column) {
            const KXRect tile = m_tiles->tileRect(column, row);
            const int x = std::max(left, tile.x);
            const int count = std::min(right, tile.x + tile.width) - x;
            // One use of the tile lasts for all of its rows and ends before the next tile is asked
            // for. A tile whose first row hasn't arrived is not touched at all.
            std::optional<UsedTile> used;
            if (tile.y < written)
                used.emplace(m_tiles->tileToRead(column, row));
            for (int y = std::max(top, tile.y); y < std::min(bottom, tile.y + tile.height); ++y) {
                // Counted from the corner of the rectangle asked for, not the clipped one: with
                // rect.x at -10 the layer's first pixel goes 10 pixels into the row.
                Sample *to = rowAt(samples, y - rect.y, rowBytes) + size_t(x - rect.x) * planes;
                // Rows in a tile are as far apart as that tile is wide, which is not taken to be
                // tileWidth.
                const size_t pixel = size_t(y - tile.y) * tile.width + (x - tile.x);
                if (y < written)
                    convert(used->pixels() + pixel * m_tiles->pixelBytes(), count, to);
                else
                    std::fill_n(to, size_t(count) * planes, Sample(0));
            }
        }
    }
}

template <typename Sample>
void Layer::copyToRGBASamples(Sample *pixels, const KXRect &rect, size_t rowBytes) const
{
    // The argument only carries the stored type, which tells how to read the tile's bytes; its
    // value is not used.
    withStoredSample(m_format.type, [&](auto sample) {
        copyRuns(pixels, 4, rect, rowBytes, [this](const std::byte *from, int count, Sample *to) {
            convertToRGBA(reinterpret_cast<const decltype(sample) *>(from), count, m_format, to);
        });
    });
}

void Layer::copyToRGBA(uint8_t *pixels, const KXRect &rect, size_t rowBytes) const
{
    copyToRGBASamples(pixels, rect, rowBytes);
}

void Layer::copyToRGBA(float *pixels, const KXRect &rect, size_t rowBytes) const
{
    copyToRGBASamples(pixels, rect, rowBytes);
}

template <typename T> void Layer::copyToPacked(T *samples, const KXRect &rect, size_t rowBytes) const
{
    // Each target row needs rect.width * planes samples, by the stored format and not the file's.
    // No converter is applied.
    const int planes = m_format.planes;
    withStoredSample(m_format.type, [&](auto sample) {
        using Stored = decltype(sample);
        copyRuns(samples, planes, rect, rowBytes, [planes](const std::byte *from, int count, T *to) {
            const auto *stored = reinterpret_cast<const Stored *>(from);
            std::transform(stored, stored + size_t(count) * planes, to, convertedSample<T, Stored>);
        });
    });
}

// The body is visible in this file only, so each type that others call it with must be listed
// here.
template void Layer::copyToPacked(uint8_t *, const KXRect &, size_t) const;
template void Layer::copyToPacked(uint16_t *, const KXRect &, size_t) const;
template void Layer::copyToPacked(float *, const KXRect &, size_t) const;

std::shared_ptr<Layer> Layer::rescale(KXSize size) const
{
    // Begins from the stored format: the palette is already gone, and the rows passed on hold
    // colours that can be averaged.
    LayerFormat format = m_format;
    const auto isInteger = [](auto sample) { return std::integral<decltype(sample)>; };
    // Decided by how samples are held, not by the file's type: UInt16 becomes UInt8, while UInt24,
    // held as floats, becomes Float.
    format.type = withStoredSample(format.type, isInteger) ? BitmapType::UInt8 : BitmapType::Float;
    const auto result = std::make_shared<Layer>(size, format);
    const auto writer = RescaleFactory::buildRescaleFilter(this->size(), result);
    withStoredSample(format.type, [&](auto sample) {
        using Sample = decltype(sample);
        // Only 16 rows are unpacked at a time, whatever the picture's height. A height of 40 goes
        // in batches of 16, 16 and 8.
        constexpr int batchRows = 16;
        const size_t rowSamples = size_t(m_size.width) * format.planes;
        std::vector<Sample> batch(rowSamples * batchRows);
        for (int y = 0; y < m_size.height; y += batchRows) {
            const int count = std::min(batchRows, m_size.height - y);
            // Converts to the new layer's sample type at once, because the writer takes its rows
            // in that type. Rows that have not arrived would go in as zeros, so the source should
            // be complete.
            copyToPacked(batch.data(), {0, y, m_size.width, count}, rowSamples * sizeof(Sample));
            writer->writeLines(batch.data(), rowSamples * sizeof(Sample), count);
        }
    });
    return result;
}

} // namespace KXImageIO
