#pragma once

#include "IVColorSpace.h"
#include "RenderImage.h"

#include <QImage>

// The pixels of an image that was drawn or decoded in one piece: a page, a poster.
class ImagePixels : public PixelSource {
public:
    explicit ImagePixels(const QImage &image, IVColorSpace::Pointer colorSpace = IVColorSpace::sRGB());

    QSize size() const override { return m_image.size(); }
    const IVColorSpace &colorSpace() const override { return *m_colorSpace; }
    void copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const override;
    bool hasAlpha() const override { return m_hasAlpha; }
    bool hasBytes() const override { return m_image.depth() == 32; }
    void copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const override;

private:
    void copy(void *pixels, const QRect &rect, size_t rowBytes) const;

    const IVColorSpace::Pointer m_colorSpace;
    const bool m_hasAlpha;
    const QImage m_image; // of bytes, or of floats if it has more
};
