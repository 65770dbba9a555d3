#include "CpuRenderer.h"

#include "IVColorSpace.h"
#include "PixelSpan.h"
#include "PixelWriter.h"
#include "Resampler.h"
#include "sRGB.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

namespace {

// One picture on its way to one image. Areas count in the output's pixels before they are turned upright;
// any thread draws any of them.
class Drawing {
public:
    struct Buffers {
        Resampler::Buffers resampling;
        std::vector<Pixel> pixels;
        PixelSpan span;
    };

    Drawing(const RenderImage &image, const IVColorSpace &output, const PixelWriter &writer)
        : m_source(image.source->colorSpace())
        , m_output(output)
        , m_proofing(image.filterKind == FilterKind::Unadjusted ? nullptr : image.proofing.get())
        , m_keepsColors(!m_proofing && m_source == output)
        , m_hasAlpha(image.source->hasAlpha())
        , m_resampler(*image.source, image.geometry.unturned())
        , m_writer(writer)
    {
    }

    int bestSide() const { return m_resampler.bestSide(); }

    void draw(const QRect &area, Buffers &buffers) const
    {
        buffers.pixels.resize(size_t(area.width()) * area.height());
        m_resampler.copyPixels(buffers.pixels.data(), area, buffers.resampling);
        Pixel *row = buffers.pixels.data();
        for (int y = area.top(); y <= area.bottom(); ++y, row += area.width()) {
            straighten(row, area.width());
            if (!m_keepsColors)
                changeColors(row, {area.x(), y}, area.width(), buffers.span);
            m_writer.write(row, {area.x(), y}, area.width());
        }
    }

private:
    // Takes alpha out of the colours again.
    void straighten(Pixel *row, int count) const
    {
        if (!m_hasAlpha) {
            if (!m_source.isCMYK())
                std::for_each_n(row, count, [](Pixel &pixel) { pixel[3] = 1; });
            return;
        }
        for (int i = 0; i < count; ++i) {
            const float alpha = row[i][3];
            row[i] = alpha > 0 ? row[i] / Pixel{alpha, alpha, alpha, 1} : Pixel{};
            row[i][3] = std::min(row[i][3], 1.0f);
        }
    }

    void changeColors(Pixel *row, QPoint place, int count, PixelSpan &span) const
    {
        span.x = place.x();
        span.y = place.y();
        span.count = count;
        for (int i = 0; i < count; ++i) {
            span.red[i] = row[i][0];
            span.green[i] = row[i][1];
            span.blue[i] = row[i][2];
            span.alpha[i] = row[i][3];
        }
        m_source.toLinear(span);
        encodeSRGB(span);
        if (m_proofing)
            m_proofing->proof(span);
        m_output.fromSRGB(span);
        for (int i = 0; i < count; ++i)
            row[i] = Pixel{span.red[i], span.green[i], span.blue[i], span.alpha[i]};
    }

    const IVColorSpace &m_source;
    const IVColorSpace &m_output;
    const IVColorSpace *const m_proofing;
    const bool m_keepsColors;
    const bool m_hasAlpha;
    const Resampler m_resampler;
    const PixelWriter &m_writer;
};

std::vector<QRect> areas(const QRect &whole, int side)
{
    std::vector<QRect> areas;
    for (int y = whole.top(); y <= whole.bottom(); y += side) {
        for (int x = whole.left(); x <= whole.right(); x += side)
            areas.push_back(QRect(x, y, side, side) & whole);
    }
    return areas;
}

} // namespace

CpuRenderer::CpuRenderer(int threads)
    : m_threads(threads)
{
}

QImage CpuRenderer::render(const RenderImage &image, const QRect &region, const IVColorSpace &output,
    QImage::Format format, std::stop_token stop) const
{
    QImage result(region.size(), format);
    if (result.isNull())
        return result;
    result.fill(Qt::transparent);
    const QRect visible = region & QRect(QPoint(), image.size());
    if (!image.source || image.source->size().isEmpty() || visible.isEmpty())
        return result;

    const PixelWriter writer(result, region, image.geometry);
    const Drawing drawing(image, output, writer);
    const QTransform turn =
        PictureGeometry::turning(image.geometry.unturned().outputSize(), image.geometry.orientation);
    const std::vector<QRect> parts =
        areas(turn.inverted().mapRect(QRectF(visible)).toRect(), drawing.bestSide());

    std::atomic<size_t> next = 0;
    const auto work = [&] {
        Drawing::Buffers buffers;
        for (size_t part = next++; part < parts.size() && !stop.stop_requested(); part = next++)
            drawing.draw(parts[part], buffers);
    };
    {
        std::vector<std::jthread> helpers;
        for (int i = 1; i < m_threads && size_t(i) < parts.size(); ++i)
            helpers.emplace_back(work);
        work();
    }
    return stop.stop_requested() ? QImage() : result;
}
