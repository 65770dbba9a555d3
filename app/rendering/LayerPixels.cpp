#include "LayerPixels.h"

#include "Layer.h"
#include "Samples.h"

#include <concepts>

using KXImageIO::KXRect;

namespace {

KXRect toLibrary(const QRect &rect)
{
    return {rect.x(), rect.y(), rect.width(), rect.height()};
}

} // namespace

LayerPixels::LayerPixels(std::shared_ptr<const KXImageIO::Layer> layer, IVColorSpace::Pointer colorSpace)
    : m_layer(std::move(layer))
    , m_colorSpace(std::move(colorSpace))
{
}

QSize LayerPixels::size() const
{
    return {m_layer->size().width, m_layer->size().height};
}

void LayerPixels::copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const
{
    m_layer->copyToRGBA(pixels, toLibrary(rect), rowBytes);
}

// Rows that have not arrived are transparent.
bool LayerPixels::hasAlpha() const
{
    return !m_colorSpace->isCMYK() && (m_layer->format().alpha || !m_layer->isComplete());
}

bool LayerPixels::hasBytes() const
{
    return KXImageIO::withStoredSample(
        m_layer->format().type, [](auto sample) { return std::same_as<decltype(sample), uint8_t>; });
}

void LayerPixels::copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const
{
    m_layer->copyToRGBA(pixels, toLibrary(rect), rowBytes);
}
