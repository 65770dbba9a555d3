#include "Resampler.h"

#include <algorithm>
#include <cmath>

namespace {

// Whole numbers are the middles of pixels on both sides.
QTransform sourceTransform(QSize source, const PictureGeometry &geometry)
{
    const QTransform toFrame = [&] {
        if (geometry.angle != 0)
            return geometry.transform().inverted();
        // Without the rounding of an inverted matrix, so that copies are recognised as such.
        const QRect shown = geometry.shownRect();
        const QSize output = geometry.outputSize();
        return QTransform(double(shown.width()) / output.width(), 0, 0,
            double(shown.height()) / output.height(), shown.x(), shown.y());
    }();
    return QTransform::fromTranslate(0.5, 0.5) * toFrame
        * QTransform::fromScale(double(source.width()) / geometry.frameSize.width(),
            double(source.height()) / geometry.frameSize.height())
        * QTransform::fromTranslate(-0.5, -0.5);
}

bool isWhole(double number)
{
    return number == std::round(number);
}

} // namespace

Resampler::Resampler(const PixelSource &source, const PictureGeometry &geometry)
    : m_source(source)
    , m_bounds(QPoint(), source.size())
    , m_hasAlpha(source.hasAlpha())
    , m_toSource(sourceTransform(source.size(), geometry))
    , m_isTurned(geometry.angle != 0)
    , m_columns(std::hypot(m_toSource.m11(), m_toSource.m12()))
    , m_rows(std::hypot(m_toSource.m21(), m_toSource.m22()))
    , m_isCopy(!m_isTurned && m_toSource.m11() == 1 && m_toSource.m22() == 1 && isWhole(m_toSource.dx())
          && isWhole(m_toSource.dy()))
{
}

QPoint Resampler::copyOrigin() const
{
    return {int(m_toSource.dx()), int(m_toSource.dy())};
}

int Resampler::bestSide() const
{
    const double step = std::max({1.0, std::hypot(m_toSource.m11(), m_toSource.m12()),
        std::hypot(m_toSource.m21(), m_toSource.m22())});
    return std::clamp(int(256 / step), 8, 128);
}

void Resampler::copyPixels(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    if (m_isCopy)
        fetch(pixels, area.translated(copyOrigin()), buffers);
    else if (m_isTurned)
        copyTurned(pixels, area, buffers);
    else
        copyStraight(pixels, area, buffers);
}

// First each source row is brought to the output's width, then the rows become fewer or more.
void Resampler::copyStraight(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    const auto column = [&](int x) { return m_columns.at(m_toSource.dx() + x * m_toSource.m11()); };
    const auto row = [&](int y) { return m_rows.at(m_toSource.dy() + y * m_toSource.m22()); };
    const QRect from(QPoint(column(area.left()).first, row(area.top()).first),
        QPoint(column(area.right()).first + m_columns.count() - 1,
            row(area.bottom()).first + m_rows.count() - 1));
    buffers.source.resize(size_t(from.width()) * from.height());
    fetch(buffers.source.data(), from, buffers);

    const size_t width = area.width();
    buffers.narrowed.resize(width * from.height());
    for (int x = 0; x < area.width(); ++x) {
        const ResamplingKernel::Taps taps = column(area.x() + x);
        const Pixel *source = buffers.source.data() + (taps.first - from.x());
        for (int y = 0; y < from.height(); ++y, source += from.width()) {
            Pixel sum = {};
            for (int k = 0; k < m_columns.count(); ++k)
                sum += taps.weights[k] * source[k];
            buffers.narrowed[y * width + x] = sum;
        }
    }

    for (int y = 0; y < area.height(); ++y, pixels += width) {
        const ResamplingKernel::Taps taps = row(area.y() + y);
        const Pixel *source = buffers.narrowed.data() + (taps.first - from.y()) * width;
        std::fill_n(pixels, width, Pixel{});
        for (int k = 0; k < m_rows.count(); ++k, source += width) {
            for (size_t x = 0; x < width; ++x)
                pixels[x] += taps.weights[k] * source[x];
        }
    }
}

void Resampler::copyTurned(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    const QRectF middles(area.topLeft(), QSizeF(area.width() - 1, area.height() - 1));
    const QRect from = m_toSource.mapRect(middles).toAlignedRect().adjusted(
        -m_columns.count() / 2, -m_rows.count() / 2, m_columns.count() / 2 + 1, m_rows.count() / 2 + 1);
    buffers.source.resize(size_t(from.width()) * from.height());
    fetch(buffers.source.data(), from, buffers);

    for (int y = area.top(); y <= area.bottom(); ++y) {
        for (int x = area.left(); x <= area.right(); ++x) {
            const QPointF middle = m_toSource.map(QPointF(x, y));
            const ResamplingKernel::Taps columns = m_columns.at(middle.x());
            const ResamplingKernel::Taps rows = m_rows.at(middle.y());
            const Pixel *source = buffers.source.data() + size_t(rows.first - from.y()) * from.width()
                + (columns.first - from.x());
            Pixel sum = {};
            for (int j = 0; j < m_rows.count(); ++j, source += from.width()) {
                Pixel rowSum = {};
                for (int k = 0; k < m_columns.count(); ++k)
                    rowSum += columns.weights[k] * source[k];
                sum += rows.weights[j] * rowSum;
            }
            *pixels++ = sum;
        }
    }
}

void Resampler::fetch(Pixel *pixels, const QRect &rect, Buffers &buffers) const
{
    const auto inside = [](int position, int first, int last) { return std::clamp(position, first, last); };
    const QRect held(
        QPoint(inside(rect.left(), 0, m_bounds.right()), inside(rect.top(), 0, m_bounds.bottom())),
        QPoint(inside(rect.right(), 0, m_bounds.right()), inside(rect.bottom(), 0, m_bounds.bottom())));
    const size_t stride = rect.width();
    const int left = held.left() - rect.left();
    Pixel *const first = pixels + (held.top() - rect.top()) * stride;
    fetchInside(first + left, held, stride, buffers);

    for (int y = 0; y < held.height(); ++y) {
        Pixel *const row = first + y * stride;
        std::fill_n(row, left, row[left]);
        std::fill(row + left + held.width(), row + stride, row[left + held.width() - 1]);
    }
    for (Pixel *row = pixels; row < first; row += stride)
        std::copy_n(first, stride, row);
    Pixel *const last = first + (held.height() - 1) * stride;
    for (Pixel *row = last + stride; row < pixels + rect.height() * stride; row += stride)
        std::copy_n(last, stride, row);
}

void Resampler::fetchInside(Pixel *pixels, const QRect &rect, size_t stride, Buffers &buffers) const
{
    if (m_source.hasBytes()) {
        using Bytes = uint8_t __attribute__((vector_size(4)));
        const size_t width = rect.width();
        buffers.bytes.resize(width * rect.height() * 4);
        m_source.copyPixels(buffers.bytes.data(), rect, width * 4);
        const uint8_t *bytes = buffers.bytes.data();
        for (int y = 0; y < rect.height(); ++y) {
            for (size_t x = 0; x < width; ++x, bytes += 4) {
                const Bytes samples = {bytes[0], bytes[1], bytes[2], bytes[3]};
                pixels[y * stride + x] = __builtin_convertvector(samples, Pixel) * (1 / 255.0f);
            }
        }
    } else {
        m_source.copyPixels(reinterpret_cast<float *>(pixels), rect, stride * sizeof(Pixel));
    }
    if (!m_hasAlpha)
        return;
    for (int y = 0; y < rect.height(); ++y) {
        for (int x = 0; x < rect.width(); ++x) {
            Pixel &pixel = pixels[y * stride + x];
            const float alpha = pixel[3];
            pixel *= Pixel{alpha, alpha, alpha, 1};
        }
    }
}
