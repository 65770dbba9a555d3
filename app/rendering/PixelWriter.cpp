#include "PixelWriter.h"

#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>
#include <stdexcept>

namespace {

template <typename Sample> Pixel scaled(Pixel pixel)
{
    if constexpr (std::floating_point<Sample>) {
        return pixel;
    } else {
        constexpr float most = std::numeric_limits<Sample>::max();
        pixel = pixel * most + 0.5f;
        // In this order "not a number" becomes 0.
        pixel = pixel > 0.0f ? pixel : Pixel{};
        return pixel < most ? pixel : Pixel{most, most, most, most};
    }
}

} // namespace

PixelWriter::PixelWriter(QImage &image, const QRect &region, const PictureGeometry &geometry)
    : m_write([&]() -> Write {
        switch (image.depth()) {
        case 32:
            return &PixelWriter::writeSamples<uint8_t>;
        case 64:
            return &PixelWriter::writeSamples<uint16_t>;
        case 128:
            return &PixelWriter::writeSamples<float>;
        default:
            throw std::invalid_argument("no format for drawing");
        }
    }())
    , m_isPremultiplied(image.pixelFormat().premultiplied() == QPixelFormat::Premultiplied)
    , m_isBlueFirst(image.format() == QImage::Format_RGB32 || image.format() == QImage::Format_ARGB32
          || image.format() == QImage::Format_ARGB32_Premultiplied)
{
    const QTransform turn = PictureGeometry::turning(geometry.unturned().outputSize(), geometry.orientation);
    const ptrdiff_t pixelBytes = image.depth() / 8;
    const auto distance = [&](double x, double y) {
        return ptrdiff_t(y) * ptrdiff_t(image.bytesPerLine()) + ptrdiff_t(x) * pixelBytes;
    };
    const QPointF first = turn.map(QPointF(0.5, 0.5)) - QPointF(0.5, 0.5) - region.topLeft();
    m_origin = reinterpret_cast<std::byte *>(image.bits()) + distance(first.x(), first.y());
    m_nextColumn = distance(turn.m11(), turn.m12());
    m_nextRow = distance(turn.m21(), turn.m22());
}

template <typename Sample> void PixelWriter::writeSamples(const Pixel *pixels, QPoint place, int count) const
{
    std::byte *target = m_origin + place.x() * m_nextColumn + place.y() * m_nextRow;
    for (int i = 0; i < count; ++i, target += m_nextColumn) {
        Pixel pixel = pixels[i];
        if (m_isPremultiplied)
            pixel *= Pixel{pixel[3], pixel[3], pixel[3], 1};
        if (m_isBlueFirst)
            pixel = Pixel{pixel[2], pixel[1], pixel[0], pixel[3]};
        pixel = scaled<Sample>(pixel);
        const Sample samples[] = {Sample(pixel[0]), Sample(pixel[1]), Sample(pixel[2]), Sample(pixel[3])};
        std::memcpy(target, samples, sizeof samples);
    }
}
