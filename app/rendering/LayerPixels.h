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
    const std::shared_ptr<const KXImageIO::Layer> m_layer;
    const IVColorSpace::Pointer m_colorSpace;
};
