#include "Layer.h"

#include "BitmapConverter.h"
#include "RescaleFactory.h"
#include "Samples.h"
#include "TileManager.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <stdexcept>
#include <vector>

namespace KXImageIO {

namespace {

ColorModel modelByPlanes(const LayerFormat &format)
{
    const int colors = format.planes - format.alpha;
    if (colors < 3)
        return ColorModel::Grey;
    return format.planes == 4 && !format.alpha ? ColorModel::CMYK : ColorModel::RGB;
}

LayerFormat storedFormat(LayerFormat format)
{
    if (format.palette) {
        const auto isGrey = [](const Color &color) {
            return color.red == color.green && color.green == color.blue;
        };
        const auto isOpaque = [](const Color &color) { return color.alpha == 255; };
        const bool grey = std::ranges::all_of(*format.palette, isGrey);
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

    int planes;
    bool inks;
    bool grey;
    bool alpha;
};

template <typename Sample>
constexpr Sample opaque = std::floating_point<Sample> ? Sample(1) : std::numeric_limits<Sample>::max();

template <typename To, typename From>
void spreadToFour(const From *from, int count, const PixelLayout &layout, To *to)
{
    const int green = layout.grey ? 0 : 1;
    const int blue = layout.grey ? 0 : 2;
    const int last = layout.inks ? 3 : layout.planes - 1;
    const bool hasFourth = layout.inks || layout.alpha;
    for (int x = 0; x < count; ++x, from += layout.planes, to += 4) {
        to[0] = convertedSample<To>(from[0]);
        to[1] = convertedSample<To>(from[green]);
        to[2] = convertedSample<To>(from[blue]);
        to[3] = hasFourth ? convertedSample<To>(from[last]) : opaque<To>;
    }
}

// The converter sees colours only: three samples a pixel.
void convertColors(const BitmapConverter &converter, std::vector<float> &rgba)
{
    const size_t count = rgba.size() / 4;
    std::vector<float> colors(count * 3);
    for (size_t x = 0; x < count; ++x)
        std::copy_n(&rgba[x * 4], 3, &colors[x * 3]);
    converter.convert(colors.data(), count);
    for (size_t x = 0; x < count; ++x)
        std::copy_n(&colors[x * 3], 3, &rgba[x * 4]);
}

} // namespace

Layer::Layer(const KXRect &pixelRect, const KXRect &imageRect, LayerFormat format)
    : m_pixelRect(pixelRect)
    , m_imageRect(imageRect)
    , m_rowFormat(std::move(format))
    , m_format(storedFormat(m_rowFormat))
{
    if (size().isEmpty() || m_rowFormat.planes < 1)
        throw std::invalid_argument("a layer needs pixels");
    m_tiles = std::make_unique<TileManager>(size(), storedPixelBytes(m_format));
}

Layer::~Layer() = default;

KXRect Layer::cropRect() const
{
    const std::lock_guard lock(m_cropMutex);
    return m_cropRect;
}

void Layer::setCropRect(const KXRect &rect)
{
    const std::lock_guard lock(m_cropMutex);
    m_cropRect = rect;
}

KXSize Layer::displayedSize() const
{
    const KXRect crop = cropRect();
    return crop.isNull() ? m_imageRect.size() : crop.size();
}

template <typename Visit> void Layer::visitRuns(const KXRect &rect, Visit visit) const
{
    constexpr int side = TileManager::tileSide;
    const int left = std::max(rect.x, 0);
    const int top = std::max(rect.y, 0);
    const int right = int(std::min<int64_t>(int64_t(rect.x) + rect.width, m_pixelRect.width));
    const int bottom = int(std::min<int64_t>(int64_t(rect.y) + rect.height, m_pixelRect.height));
    if (left >= right || top >= bottom)
        return;
    const int written = m_rowsWritten;
    for (int row = top / side; row * side < bottom; ++row) {
        for (int column = left / side; column * side < right; ++column) {
            const KXRect tile = m_tiles->tileRect(column, row);
            const int x = std::max(left, tile.x);
            const int count = std::min(right, tile.x + tile.width) - x;
            std::optional<UsedTile> used;
            if (tile.y < written)
                used.emplace(m_tiles->tileToRead(column, row));
            for (int y = std::max(top, tile.y); y < std::min(bottom, tile.y + tile.height); ++y) {
                const size_t offset =
                    (size_t(y - tile.y) * tile.width + (x - tile.x)) * m_tiles->pixelBytes();
                visit(y < written ? used->pixels() + offset : nullptr, x - rect.x, y - rect.y, count);
            }
        }
    }
}

template <typename Sample>
void Layer::copyToRGBASamples(Sample *pixels, const KXRect &rect, size_t rowBytes) const
{
    const PixelLayout layout(m_format);
    withStoredSample(m_format.type, [&](auto sample) {
        using Stored = decltype(sample);
        visitRuns(rect, [&](const std::byte *from, int x, int y, int count) {
            auto *to =
                reinterpret_cast<Sample *>(reinterpret_cast<std::byte *>(pixels) + y * rowBytes) + x * 4;
            if (!from) {
                std::fill_n(to, size_t(count) * 4, Sample(0));
                return;
            }
            const auto *stored = reinterpret_cast<const Stored *>(from);
            if (!m_format.converter) {
                spreadToFour(stored, count, layout, to);
                return;
            }
            std::vector<float> rgba(size_t(count) * 4);
            spreadToFour(stored, count, layout, rgba.data());
            convertColors(*m_format.converter, rgba);
            std::ranges::transform(rgba, to, convertedSample<Sample, float>);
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
    const int planes = m_format.planes;
    withStoredSample(m_format.type, [&](auto sample) {
        using Stored = decltype(sample);
        visitRuns(rect, [&](const std::byte *from, int x, int y, int count) {
            auto *to = reinterpret_cast<T *>(reinterpret_cast<std::byte *>(samples) + y * rowBytes)
                + size_t(x) * planes;
            const auto *stored = reinterpret_cast<const Stored *>(from);
            if (from)
                std::transform(stored, stored + size_t(count) * planes, to, convertedSample<T, Stored>);
            else
                std::fill_n(to, size_t(count) * planes, T(0));
        });
    });
}

template void Layer::copyToPacked(uint8_t *, const KXRect &, size_t) const;
template void Layer::copyToPacked(uint16_t *, const KXRect &, size_t) const;
template void Layer::copyToPacked(float *, const KXRect &, size_t) const;

std::shared_ptr<Layer> Layer::rescale(KXSize size) const
{
    LayerFormat format = m_format;
    const auto isInteger = [](auto sample) { return std::integral<decltype(sample)>; };
    format.type = withStoredSample(format.type, isInteger) ? BitmapType::UInt8 : BitmapType::Float;
    const auto result = std::make_shared<Layer>(KXRect(size), KXRect(size), format);
    const auto writer = RescaleFactory::buildRescaleFilter(this->size(), result);
    withStoredSample(format.type, [&](auto sample) {
        using Sample = decltype(sample);
        std::vector<Sample> row(size_t(m_pixelRect.width) * format.planes);
        for (int y = 0; y < m_pixelRect.height; ++y) {
            copyToPacked(row.data(), { 0, y, m_pixelRect.width, 1 }, row.size() * sizeof(Sample));
            writer->writeLine(row);
        }
    });
    return result;
}

} // namespace KXImageIO
