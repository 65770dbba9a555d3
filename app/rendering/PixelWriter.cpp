/*
 * Converts runs of float pixels to the sample type of an image and stores them where the
 * orientation puts them. The constructor reduces turning to one address and two steps in bytes, so
 * that writing needs no matrix. Floats pass through writeSamples(), which multiplies by alpha if
 * the format asks for it. Bytes, ready or just converted, get their colour order in the public
 * write(), and arrange() stores everything.
 */
#include "PixelWriter.h"

#include "PixelSpan.h"
#include "Samples.h"
#include "wideVectors.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <stdexcept>

namespace {

// Plain numbers, since loops over them use vectors as wide as the processor has.
WIDE_VECTORS void convert(const float *values, uint8_t *samples, int count)
{
    for (int i = 0; i < count; ++i)
        samples[i] = KXImageIO::convertedSample<uint8_t>(values[i]);
}

WIDE_VECTORS void convert(const float *values, uint16_t *samples, int count)
{
    for (int i = 0; i < count; ++i)
        samples[i] = KXImageIO::convertedSample<uint16_t>(values[i]);
}

void convert(const float *values, float *samples, int count)
{
    std::copy_n(values, count, samples);
}

// Qt's 32-bit RGB formats are words of 0xAARRGGBB, so on little-endian processors blue comes first
// in memory.
WIDE_VECTORS void swapRedAndBlue(const uint8_t *from, uint8_t *to, int count)
{
    for (int i = 0; i < count * 4; i += 4) {
        to[i] = from[i + 2];
        to[i + 1] = from[i + 1];
        to[i + 2] = from[i];
        to[i + 3] = from[i + 3];
    }
}

} // namespace

// The writer keeps a pointer into the image, which has to stay alive and must not detach or be
// replaced while the writer is in use.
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
    // Middles of pixels are mapped, since a mapped corner may land one pixel too far. With
    // orientation 6 and 400 x 300 before turning, (0.5, 0.5) goes to (299.5, 0.5), which is pixel
    // (299, 0).
    const QPointF first = turn.map(QPointF(0.5, 0.5)) - QPointF(0.5, 0.5) - region.topLeft();
    m_origin = reinterpret_cast<std::byte *>(image.bits()) + distance(first.x(), first.y());
    // For the same orientation, the next column is one line further down and the next row one
    // pixel to the left.
    m_nextColumn = distance(turn.m11(), turn.m12());
    m_nextRow = distance(turn.m21(), turn.m22());
}

template <typename Sample> void PixelWriter::writeSamples(const Pixel *pixels, QPoint place, int count) const
{
    // The buffers on the stack hold one span, so a count above PixelSpan::capacity would overrun
    // them.
    Pixel multiplied[PixelSpan::capacity];
    if (m_isPremultiplied) {
        // Resampling overshoots at edges, and QPainter may make black of a color above its alpha.
        std::transform(pixels, pixels + count, multiplied, [](Pixel pixel) {
            return (pixel > 1 ? 1 : pixel) * Pixel{pixel[3], pixel[3], pixel[3], 1};
        });
        pixels = multiplied;
    }
    Sample samples[PixelSpan::capacity * 4];
    convert(reinterpret_cast<const float *>(pixels), samples, count * 4);
    if constexpr (sizeof(Sample) == 1)
        write(samples, place, count);
    else
        arrange<4 * sizeof(Sample)>(samples, place, count);
}

// Alpha is not multiplied here, so the bytes have to suit the image's format already.
void PixelWriter::write(const uint8_t *pixels, QPoint place, int count) const
{
    uint8_t swapped[PixelSpan::capacity * 4];
    if (m_isBlueFirst) {
        swapRedAndBlue(pixels, swapped, count);
        pixels = swapped;
    }
    arrange<4>(pixels, place, count);
}

template <size_t PixelBytes> void PixelWriter::arrange(const void *pixels, QPoint place, int count) const
{
    std::byte *target = m_origin + place.x() * m_nextColumn + place.y() * m_nextRow;
    // Pixels that stay neighbours in memory, as in orientations 1 and 4, are copied in one go.
    // Otherwise each is placed a step from the last, which may be negative.
    if (m_nextColumn == PixelBytes) {
        std::memcpy(target, pixels, count * PixelBytes);
        return;
    }
    const auto *pixel = static_cast<const std::byte *>(pixels);
    for (int i = 0; i < count; ++i, target += m_nextColumn, pixel += PixelBytes)
        std::memcpy(target, pixel, PixelBytes);
}
