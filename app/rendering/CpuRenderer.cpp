#include "CpuRenderer.h"

#include "FilterChain.h"
#include "IVColorSpace.h"
#include "PixelSpan.h"
#include "PixelWriter.h"
#include "PixelsToDraw.h"
#include "Resampler.h"
#include "makeRoom.h"
#include "sRGB.h"

#include <algorithm>
#include <atomic>
#include <future>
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
        : m_pixels(*image.source)
        , m_source(m_pixels.colorSpace())
        , m_output(output)
        , m_proofing(image.filterKind == FilterKind::Unadjusted ? nullptr : image.proofing.get())
        , m_filters(image)
        , m_staysLinear(!m_filters.changesCoded() && !m_proofing)
        , m_keepsColors(m_filters.isEmpty() && !m_proofing && m_source == output)
        , m_hasAlpha(m_pixels.hasAlpha())
        , m_bounds(QPoint(), image.geometry.unturned().outputSize())
        , m_resampler(m_pixels, image.geometry.unturned())
        , m_writer(writer)
        , m_keepsBytes(m_keepsColors && !m_hasAlpha && m_resampler.isCopy() && m_pixels.hasBytes()
              && m_writer.holdsBytes())
    {
    }

    int bestSide() const { return m_resampler.bestSide(); }

    void draw(const QRect &area, Buffers &buffers) const
    {
        if (m_keepsBytes)
            copyBytes(area, buffers.resampling.bytes);
        else
            drawPixels(area, buffers);
    }

private:
    // How far pixels are on their way, with a stop before each step that looks at their neighbours.
    enum Stage { Resampled, ToSharpen, ToColor, Ready };

    void copyBytes(const QRect &area, std::vector<uint8_t> &bytes) const
    {
        const size_t rowBytes = size_t(area.width()) * 4;
        bytes.resize(rowBytes * area.height());
        m_pixels.copyPixels(bytes.data(), area.translated(m_resampler.copyOrigin()), rowBytes);
        for (int y = 0; y < area.height(); ++y)
            m_writer.write(bytes.data() + y * rowBytes, area.topLeft() + QPoint(0, y), area.width());
    }

    void drawPixels(const QRect &area, Buffers &buffers) const
    {
        const int margin = (m_filters.sharpening ? m_filters.sharpening->margin() : 0)
            + (m_filters.selectiveColor ? m_filters.selectiveColor->margin() : 0);
        const QRect worked = area.adjusted(-margin, -margin, margin, margin) & m_bounds;
        makeRoom(buffers.pixels, size_t(worked.width()) * worked.height());
        Pixel *const pixels = buffers.pixels.data();
        m_resampler.copyPixels(pixels, worked, buffers.resampling);
        separateAlpha(pixels, buffers.pixels.size());

        Stage stage = Resampled;
        const auto changeAll = [&](Stage next) {
            for (int y = 0; y < worked.height(); ++y) {
                changeRow(pixels + size_t(y) * worked.width(), worked.topLeft() + QPoint(0, y),
                    worked.width(), buffers.span, stage, next);
            }
            stage = next;
        };
        if (m_filters.sharpening) {
            changeAll(ToSharpen);
            m_filters.sharpening->apply(pixels, worked.size());
        }
        if (m_filters.selectiveColor) {
            changeAll(ToColor);
            m_filters.selectiveColor->apply(pixels, worked.size());
        }
        for (int y = area.top(); y <= area.bottom(); ++y) {
            Pixel *const row = pixels + size_t(y - worked.y()) * worked.width() + (area.x() - worked.x());
            const QPoint place(area.x(), y);
            if (!m_keepsColors)
                changeRow(row, place, area.width(), buffers.span, stage, Ready);
            m_writer.write(row, place, area.width());
        }
    }

    void separateAlpha(Pixel *pixels, size_t count) const
    {
        if (m_source.isCMYK())
            return;
        if (!m_hasAlpha) {
            std::for_each_n(pixels, count, [](Pixel &pixel) { pixel[3] = 1; });
            return;
        }
        std::for_each_n(pixels, count, [](Pixel &pixel) {
            const float alpha = pixel[3];
            pixel = alpha > 0 ? pixel / Pixel{alpha, alpha, alpha, 1} : Pixel{};
            pixel[3] = std::min(pixel[3], 1.0f);
        });
    }

    void changeRow(Pixel *row, QPoint place, int count, PixelSpan &span, Stage from, Stage to) const
    {
        for (int x = 0; x < count; x += PixelSpan::capacity) {
            span.x = place.x() + x;
            span.y = place.y();
            span.load(row + x, std::min(PixelSpan::capacity, count - x));
            if (from < ToSharpen)
                begin(span);
            if (from < ToColor && to >= ToColor)
                encode(span);
            if (to == Ready)
                finish(span);
            span.store(row + x);
        }
    }

    static void apply(const FilterChain::Filters &filters, PixelSpan &span)
    {
        for (const auto &filter : filters)
            filter(span);
    }

    // From the source's samples to what is sharpened.
    void begin(PixelSpan &span) const
    {
        m_source.toLinear(span);
        apply(m_filters.beforeSharpening, span);
    }

    // From there to what selective colours change.
    void encode(PixelSpan &span) const
    {
        apply(m_filters.afterSharpening, span);
        if (!m_staysLinear)
            encodeSRGB(span);
        apply(m_filters.coded, span);
    }

    // From there to the output's samples.
    void finish(PixelSpan &span) const
    {
        if (m_staysLinear)
            return m_output.fromLinear(span);
        apply(m_filters.afterSelectiveColor, span);
        if (m_proofing)
            m_proofing->proof(span);
        m_output.fromSRGB(span);
    }

    const PixelSource &m_pixels;
    const IVColorSpace &m_source;
    const IVColorSpace &m_output;
    const IVColorSpace *const m_proofing;
    const FilterChain m_filters;
    const bool m_staysLinear;
    const bool m_keepsColors;
    const bool m_hasAlpha;
    const QRect m_bounds;
    const Resampler m_resampler;
    const PixelWriter &m_writer;
    const bool m_keepsBytes;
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
    const QRect visible = region & QRect(QPoint(), image.size());
    if (visible != region || !image.source)
        result.fill(Qt::transparent);
    if (!image.source || image.source->size().isEmpty() || visible.isEmpty())
        return result;

    PixelsToDraw::prepare(*image.source, stop);
    if (stop.stop_requested())
        return {};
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
    // Their failures are ours as well.
    std::vector<std::future<void>> helpers;
    for (int i = 1; i < m_threads && size_t(i) < parts.size(); ++i)
        helpers.push_back(std::async(std::launch::async, work));
    work();
    for (std::future<void> &helper : helpers)
        helper.get();
    return stop.stop_requested() ? QImage() : result;
}
