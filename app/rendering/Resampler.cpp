/*
 * Delivers areas of the scaled and straightened picture as float pixels, still in stored
 * orientation. The constructor works out the matrix from output to source and the kernels for both
 * directions, and copyPixels() then picks a plain copy, separate passes over rows and columns, or
 * a full square of neighbours for turned pictures. All three get their source pixels from fetch(),
 * which repeats the edges, and from fetchInside(), which makes floats of bytes and multiplies by
 * alpha. The caller's buffers are overwritten by each call, so calls at the same time need their
 * own.
 */
#include "Resampler.h"

#include "makeRoom.h"
#include "wideVectors.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <type_traits>

namespace {

// Whole numbers are the middles of pixels on both sides.
QTransform sourceTransform(QSize source, const PictureGeometry &geometry)
{
    // The geometry has to be in stored orientation, since without an angle the shown width is
    // paired with the output's width.
    const QTransform toFrame = [&] {
        if (geometry.angle != 0)
            return geometry.transform().inverted();
        // Without the rounding of an inverted matrix, so that copies are recognised as such.
        const QRect shown = geometry.shownRect();
        const QSize output = geometry.outputSize();
        return QTransform(double(shown.width()) / output.width(), 0, 0,
            double(shown.height()) / output.height(), shown.x(), shown.y());
    }();
    // The halves move between middles at whole numbers and edges at whole numbers. At half size,
    // output pixel 0 becomes 0.5 * 2 - 0.5 = 0.5, midway between source pixels 0 and 1. The
    // scaling in between serves sources smaller than the frame.
    return QTransform::fromTranslate(0.5, 0.5) * toFrame
        * QTransform::fromScale(double(source.width()) / geometry.frameSize.width(),
            double(source.height()) / geometry.frameSize.height())
        * QTransform::fromTranslate(-0.5, -0.5);
}

// Plain numbers, since loops over them use vectors as wide as the processor has.
WIDE_VECTORS void toFloats(const uint8_t *bytes, float *samples, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        samples[i] = float(bytes[i]) * (1 / 255.0f);
}

// The count is an int or a constant type. With a constant, the compiler can unroll the inner loop
// and add up several samples at once.
[[gnu::always_inline]] inline void addRows(
    float *sums, const float *rows, size_t samples, const Pixel *weights, auto count)
{
    for (size_t i = 0; i < samples; ++i) {
        float sum = 0;
        for (int k = 0; k < count; ++k)
            sum += weights[k][0] * rows[k * samples + i];
        sums[i] = sum;
    }
}

// Constants make the loops of common counts quick.
WIDE_VECTORS void sumOfRows(float *sums, const float *rows, size_t samples, const Pixel *weights, int count)
{
    switch (count) {
    case 4:
        return addRows(sums, rows, samples, weights, std::integral_constant<int, 4>());
    case 6:
        return addRows(sums, rows, samples, weights, std::integral_constant<int, 6>());
    case 8:
        return addRows(sums, rows, samples, weights, std::integral_constant<int, 8>());
    default:
        return addRows(sums, rows, samples, weights, count);
    }
}

// The weighted sum of neighbours. Their count is even, so that two fill a wide vector.
[[gnu::always_inline]] inline Pixel sumOf(const Pixel *pixels, const Pixel *weights, int count)
{
    const auto *sample = reinterpret_cast<const float *>(pixels);
    const auto *weight = reinterpret_cast<const float *>(weights);
    float sums[8] = {};
    // The index counts floats, so each step takes two pixels. An odd count would read one pixel
    // and one weight too many.
    for (int k = 0; k < count * 4; k += 8) {
        for (int i = 0; i < 8; ++i)
            sums[i] += weight[k + i] * sample[k + i];
    }
    return Pixel{sums[0], sums[1], sums[2], sums[3]} + Pixel{sums[4], sums[5], sums[6], sums[7]};
}

WIDE_VECTORS void sumsOfNeighbours(
    Pixel *sums, const Pixel *row, std::span<const ResamplingKernel::Taps> columns, int count)
{
    for (const auto &[first, weights] : columns)
        *sums++ = sumOf(row + first, weights, count);
}

// The same over several rows, which lie a stride apart.
WIDE_VECTORS Pixel sumOf(const Pixel *pixels, size_t stride, const ResamplingKernel::Taps &columns,
    int columnCount, const ResamplingKernel::Taps &rows, int rowCount)
{
    Pixel sum = {};
    for (int k = 0; k < rowCount; ++k, pixels += stride)
        sum += rows.weights[k] * sumOf(pixels, columns.weights, columnCount);
    return sum;
}

bool isWhole(double number)
{
    return number == std::round(number);
}

} // namespace

// The source is kept by reference and has to outlive the resampler. The lengths given to the
// kernels are the source pixels that one output pixel steps over along a row and a column. A copy
// needs steps of exactly 1 and whole offsets. A source of half the frame's size, drawn at a scale
// of 0.5, qualifies with a crop from x = 4, which gives an offset of 2, but not from x = 5, which
// gives 2.5.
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

// Exact only for copies, whose offsets are whole.
QPoint Resampler::copyOrigin() const
{
    return {int(m_toSource.dx()), int(m_toSource.dy())};
}

int Resampler::bestSide() const
{
    // Enlarging counts as a step of 1, so the side is 128 there. A step of 4 gives 64, and from 32
    // on it stays at 8. This keeps the source pixels under an area from growing with the step
    // until that limit.
    const double step = std::max({1.0, std::hypot(m_toSource.m11(), m_toSource.m12()),
        std::hypot(m_toSource.m21(), m_toSource.m22())});
    return std::clamp(int(256 / step), 8, 128);
}

// The area counts in output pixels before turning and must not be empty. Pixels are written
// without gaps between rows, and colours come out multiplied by alpha if the source has any.
void Resampler::copyPixels(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    if (m_isCopy)
        fetch(pixels, area.translated(copyOrigin()), buffers);
    else if (m_isTurned)
        copyTurned(pixels, area, buffers);
    else
        copyStraight(pixels, area, buffers);
}

// Rows first, since neighbouring rows add up faster than neighbouring pixels.
void Resampler::copyStraight(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    std::vector<ResamplingKernel::Taps> &columns = buffers.columns;
    columns.clear();
    for (int x = area.left(); x <= area.right(); ++x)
        columns.push_back(m_columns.at(m_toSource.dx() + x * m_toSource.m11()));
    const auto row = [&](int y) { return m_rows.at(m_toSource.dy() + y * m_toSource.m22()); };
    // Positions grow from left to right and from top to bottom, so the first and last taps enclose
    // all the others. The corners of a QRect are inclusive, hence the - 1.
    const QRect from(QPoint(columns.front().first, row(area.top()).first),
        QPoint(columns.back().first + m_columns.count() - 1, row(area.bottom()).first + m_rows.count() - 1));
    // From here on the columns count from the left edge of what is fetched, as the buffered row
    // does.
    for (ResamplingKernel::Taps &taps : columns)
        taps.first -= from.x();

    const size_t width = from.width();
    makeRoom(buffers.source, width * from.height());
    buffers.row.resize(width);
    fetch(buffers.source.data(), from, buffers);
    for (int y = area.top(); y <= area.bottom(); ++y, pixels += area.width()) {
        const ResamplingKernel::Taps taps = row(y);
        sumOfRows(reinterpret_cast<float *>(buffers.row.data()),
            reinterpret_cast<const float *>(&buffers.source[(taps.first - from.y()) * width]), width * 4,
            taps.weights, m_rows.count());
        sumsOfNeighbours(pixels, buffers.row.data(), columns, m_columns.count());
    }
}

void Resampler::copyTurned(Pixel *pixels, const QRect &area, Buffers &buffers) const
{
    // Whole numbers are middles, so the last one lies a width less one from the first.
    const QRectF middles(area.topLeft(), QSizeF(area.width() - 1, area.height() - 1));
    // Half the taps are needed on each side. The extra 1 makes up for middles exactly on the right
    // or bottom edge: 10 to 20 aligns to pixels 10 to 19 and would leave out 20.
    const QRect from = m_toSource.mapRect(middles).toAlignedRect().adjusted(
        -m_columns.count() / 2, -m_rows.count() / 2, m_columns.count() / 2 + 1, m_rows.count() / 2 + 1);
    makeRoom(buffers.source, size_t(from.width()) * from.height());
    fetch(buffers.source.data(), from, buffers);

    for (int y = area.top(); y <= area.bottom(); ++y) {
        for (int x = area.left(); x <= area.right(); ++x) {
            const ResamplingKernel::Taps columns =
                m_columns.at(m_toSource.m11() * x + m_toSource.m21() * y + m_toSource.dx());
            const ResamplingKernel::Taps rows =
                m_rows.at(m_toSource.m12() * x + m_toSource.m22() * y + m_toSource.dy());
            // Each output pixel has its own square of neighbours, since on a slope neither rows
            // nor columns share their taps.
            const Pixel *source = buffers.source.data() + size_t(rows.first - from.y()) * from.width()
                + (columns.first - from.x());
            *pixels++ = sumOf(source, from.width(), columns, m_columns.count(), rows, m_rows.count());
        }
    }
}

// Fills the whole rectangle, also where it reaches beyond the source. It has to overlap the
// source, or the offsets computed here would point outside the buffer.
void Resampler::fetch(Pixel *pixels, const QRect &rect, Buffers &buffers) const
{
    const auto nearest = [this](QPoint place) {
        return QPoint(
            std::clamp(place.x(), 0, m_bounds.right()), std::clamp(place.y(), 0, m_bounds.bottom()));
    };
    const QRect held(nearest(rect.topLeft()), nearest(rect.bottomRight()));
    const size_t stride = rect.width();
    const int left = held.left() - rect.left();
    Pixel *const first = pixels + (held.top() - rect.top()) * stride;
    fetchInside(first + left, held, stride, buffers);

    for (int y = 0; y < held.height(); ++y) {
        Pixel *const row = first + y * stride;
        // If the rectangle starts at x = -2, left is 2, and the first two pixels of each row
        // repeat the third.
        std::fill_n(row, left, row[left]);
        std::fill(row + left + held.width(), row + stride, row[left + held.width() - 1]);
    }
    // The sides are filled by now, so copying whole rows fills the corners too.
    for (Pixel *row = pixels; row < first; row += stride)
        std::copy_n(first, stride, row);
    Pixel *const last = first + (held.height() - 1) * stride;
    for (Pixel *row = last + stride; row < pixels + rect.height() * stride; row += stride)
        std::copy_n(last, stride, row);
}

void Resampler::fetchInside(Pixel *pixels, const QRect &rect, size_t stride, Buffers &buffers) const
{
    if (m_source.hasBytes()) {
        const size_t samples = size_t(rect.width()) * 4;
        makeRoom(buffers.bytes, samples * rect.height());
        // Bytes arrive without gaps between rows, whereas the floats below go straight to their
        // place, a stride apart.
        m_source.copyPixels(buffers.bytes.data(), rect, samples);
        for (int y = 0; y < rect.height(); ++y) {
            toFloats(
                buffers.bytes.data() + y * samples, reinterpret_cast<float *>(pixels + y * stride), samples);
        }
    } else {
        m_source.copyPixels(reinterpret_cast<float *>(pixels), rect, stride * sizeof(Pixel));
    }
    // Four inks count as having no alpha, so the last ink is not taken for one.
    if (!m_hasAlpha)
        return;
    // Multiplied before the weighted sums, the colours of transparent pixels have no weight and
    // leave no fringes around opaque ones. The edges that fetch() repeats are copied afterwards,
    // so they are multiplied as well.
    for (int y = 0; y < rect.height(); ++y) {
        for (int x = 0; x < rect.width(); ++x) {
            Pixel &pixel = pixels[y * stride + x];
            const float alpha = pixel[3];
            pixel *= Pixel{alpha, alpha, alpha, 1};
        }
    }
}
