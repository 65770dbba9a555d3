#pragma once

#include "PictureGeometry.h"
#include "Pixel.h"

#include <cstddef>

#include <QImage>

// Puts finished pixels into an image, in its format and turned upright.
class PixelWriter {
public:
    // The region of the upright output that the image stands for. Throws std::invalid_argument for formats
    // that have no colours of 8, 16 or 32 bits with alpha or room for it.
    PixelWriter(QImage &image, const QRect &region, const PictureGeometry &geometry);

    // A run of pixels with straight alpha, at most a span's; the place counts before turning.
    void write(const Pixel *pixels, QPoint place, int count) const { (this->*m_write)(pixels, place, count); }

    // The same with bytes that need no arithmetic, for images that hold bytes.
    bool holdsBytes() const { return m_write == &PixelWriter::writeSamples<uint8_t>; }
    void write(const uint8_t *pixels, QPoint place, int count) const;

private:
    template <typename Sample> void writeSamples(const Pixel *pixels, QPoint place, int count) const;
    template <size_t PixelBytes> void arrange(const void *pixels, QPoint place, int count) const;

    using Write = void (PixelWriter::*)(const Pixel *, QPoint, int) const;
    const Write m_write;
    const bool m_isPremultiplied;
    const bool m_isBlueFirst;
    std::byte *m_origin; // of the pixel at (0, 0) before turning, which may lie outside
    ptrdiff_t m_nextColumn;
    ptrdiff_t m_nextRow;
};
