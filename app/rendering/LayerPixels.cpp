/*
 * Hands out the samples of a layer as rows of four values a pixel, by the layer's own conversion
 * where four are enough. The constructor decides once whether a layer has inks and alpha together.
 * If so, floats take a detour in spans through linear light to sRGB, and no bytes are offered.
 * Size and completeness are asked of the layer on each call, since it may still be filling.
 */
#include "LayerPixels.h"

#include "Layer.h"
#include "PixelSpan.h"
#include "Samples.h"
#include "sRGB.h"

#include <algorithm>
#include <array>
#include <concepts>
#include <vector>

using KXImageIO::KXRect;

namespace {

KXRect toLibrary(const QRect &rect)
{
    return {rect.x(), rect.y(), rect.width(), rect.height()};
}

} // namespace

// The order of the members matters: m_inks copies the colour space before m_colorSpace moves it
// away, and its result decides which space is reported.
LayerPixels::LayerPixels(std::shared_ptr<const KXImageIO::Layer> layer, IVColorSpace::Pointer colorSpace)
    : m_layer(std::move(layer))
    , m_inks(colorSpace->isCMYK() && m_layer->format().alpha ? colorSpace : nullptr)
    , m_colorSpace(m_inks ? IVColorSpace::sRGB() : std::move(colorSpace))
{
}

QSize LayerPixels::size() const
{
    return {m_layer->size().width, m_layer->size().height};
}

void LayerPixels::copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const
{
    if (m_inks)
        copyPrinted(pixels, rect, rowBytes);
    else
        m_layer->copyToRGBA(pixels, toLibrary(rect), rowBytes);
}

void LayerPixels::copyPrinted(float *pixels, const QRect &rect, size_t rowBytes) const
{
    const int planes = m_layer->format().planes;
    std::vector<float> samples(size_t(PixelSpan::capacity) * size_t(planes));
    PixelSpan span;
    for (int y = 0; y < rect.height(); ++y) {
        float *to = KXImageIO::rowAt(pixels, y, rowBytes);
        for (int x = 0; x < rect.width(); x += span.count) {
            span.count = std::min(rect.width() - x, PixelSpan::capacity);
            m_layer->copyToPacked(samples.data(), {rect.x() + x, rect.y() + y, span.count, 1}, 0);
            const float *from = samples.data();
            for (int i = 0; i < span.count; ++i, from += planes) {
                span.red[i] = from[0];
                span.green[i] = from[1];
                span.blue[i] = from[2];
                // The fourth ink travels in the place of alpha, where toLinear takes it from.
                span.alpha[i] = from[3];
            }
            m_inks->toLinear(span);
            encodeSRGB(span);
            for (int i = 0; i < span.count; ++i) {
                // The span has no room for the real alpha, so it comes from the packed samples:
                // with five planes, sample 4 for the first pixel and 9 for the second.
                const float alpha = samples[size_t((i + 1) * planes - 1)];
                to = std::ranges::copy(std::array{span.red[i], span.green[i], span.blue[i], alpha}, to).out;
            }
        }
    }
}

// Rows that have not arrived are transparent.
bool LayerPixels::hasAlpha() const
{
    return !m_colorSpace->isCMYK() && (m_layer->format().alpha || !m_layer->isComplete());
}

bool LayerPixels::hasBytes() const
{
    // Printed colours are computed as floats, even if the inks are stored as bytes.
    return !m_inks && KXImageIO::withStoredSample(m_layer->format().type, [](auto sample) {
        return std::same_as<decltype(sample), uint8_t>;
    });
}

void LayerPixels::copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const
{
    m_layer->copyToRGBA(pixels, toLibrary(rect), rowBytes);
}
