#pragma once

#include "IVColorSpace.h"
#include "RenderImage.h"

namespace KXImageIO {
class Layer;
}

// The pixels of a layer of the image library, which may still be filling.
class LayerPixels : public PixelSource {
public:
    LayerPixels(std::shared_ptr<const KXImageIO::Layer> layer, IVColorSpace::Pointer colorSpace);

    QSize size() const override;
    const IVColorSpace &colorSpace() const override { return *m_colorSpace; }
    void copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const override;
    bool hasAlpha() const override;
    bool hasBytes() const override;
    void copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const override;

private:
    void copyPrinted(float *pixels, const QRect &rect, size_t rowBytes) const;

    const std::shared_ptr<const KXImageIO::Layer> m_layer;
    // Of a layer with four inks and alpha. Four samples have no room for both, so its pixels are handed out
    // in the colours of their print.
    const IVColorSpace::Pointer m_inks;
    const IVColorSpace::Pointer m_colorSpace;
};
