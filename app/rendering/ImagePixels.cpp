#include "ImagePixels.h"

#include <cstring>

ImagePixels::ImagePixels(const QImage &image, IVColorSpace::Pointer colorSpace)
    : m_colorSpace(std::move(colorSpace))
    , m_hasAlpha(image.hasAlphaChannel())
    , m_image(image.convertToFormat(image.depth() > 32 ? QImage::Format_RGBA32FPx4 : QImage::Format_RGBA8888))
{
}

void ImagePixels::copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const
{
    copy(pixels, rect, rowBytes);
}

void ImagePixels::copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const
{
    copy(pixels, rect, rowBytes);
}

void ImagePixels::copy(void *pixels, const QRect &rect, size_t rowBytes) const
{
    const size_t pixelBytes = m_image.depth() / 8;
    for (int y = 0; y < rect.height(); ++y) {
        std::memcpy(static_cast<std::byte *>(pixels) + y * rowBytes,
            m_image.constScanLine(rect.y() + y) + rect.x() * pixelBytes, rect.width() * pixelBytes);
    }
}
