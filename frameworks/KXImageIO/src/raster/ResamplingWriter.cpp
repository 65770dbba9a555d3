/*
 * Resamples a picture as its rows stream through, keeping only the sums of target rows still in
 * progress. The weights for both directions are worked out beforehand; each source row is then
 * added to the target rows it touches, and a target row is narrowed or widened and handed on once
 * its last source row is in. Source rows must come from the top down without gaps, since they are
 * only counted. Colours are multiplied by alpha on the way in and divided by it on the way out.
 */
#include "ResamplingWriter.h"

#include "Samples.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace KXImageIO {

namespace {

// The source positions that make up one target position, with weights that add up to 1.
struct Taps {
    int first = 0;
    std::vector<float> weights;

    int last() const { return first + int(weights.size()) - 1; }
};

// A sinc narrowed to its middle lobe: about as sharp as wider filters, yet no weight is negative, so that
// hard edges get no rings.
double shrinkingFilter(double distance)
{
    // The distance is in units of the filter's reach. The sine is zero at 1 anyway, so cutting
    // here leaves no step.
    if (distance >= 1)
        return 0;
    const double angle = std::numbers::pi * distance;
    return distance == 0 ? 1 : std::sin(angle) / angle * (0.54 + 0.46 * std::cos(angle));
}

// A triangle, which amounts to linear interpolation between the two nearest positions.
double enlargingFilter(double distance)
{
    return std::max(0.0, 1 - distance);
}

// Both first and last never decrease from one target position to the next, on which the writer's
// handling of open rows depends.
std::vector<Taps> tapsFor(int source, int target)
{
    const double scale = double(source) / target;
    // When enlarging, the filter still spans one source pixel to each side, or some targets would
    // find no source at all.
    const double reach = std::max(scale, 1.0);
    const auto filter = scale > 1 ? shrinkingFilter : enlargingFilter;
    std::vector<Taps> result(target);
    for (int i = 0; i < target; ++i) {
        // Pixel centres are matched, not edges. From 4 to 2, target 0 has its middle at 0.5 and
        // takes sources 0, 1 and 2 with weights of about 0.48, 0.48 and 0.04. From 2 to 4, target
        // 1 has its middle at 0.25 and takes 0.75 and 0.25.
        const double middle = (i + 0.5) * scale - 0.5;
        // Positions exactly at the reach are left out, as their weight is zero. If a side keeps
        // its size, each target therefore has one tap of weight 1.
        const int first = std::max(0, int(std::floor(middle - reach)) + 1);
        const int last = std::min(source - 1, int(std::ceil(middle + reach)) - 1);
        std::vector<double> weights;
        double sum = 0;
        for (int k = first; k <= last; ++k)
            sum += weights.emplace_back(filter(std::abs(k - middle) / reach));
        result[i].first = first;
        // Divided by the sum of the taps that remain, so pixels at the picture's edge, where some
        // are cut off, don't turn darker.
        for (const double weight : weights)
            result[i].weights.push_back(float(weight / sum));
    }
    return result;
}

// Rows are added to the target rows that they belong to as they come; a target row is then narrowed once.
template <typename Sample> class ResamplingWriter : public RowSink {
public:
    ResamplingWriter(KXSize source, KXSize target, const LayerFormat &format, std::unique_ptr<RowSink> next)
        : m_planes(format.planes)
        , m_alpha(format.alpha)
        , m_rowTaps(tapsFor(source.height, target.height))
        , m_columnTaps(tapsFor(source.width, target.width))
        , m_next(std::move(next))
        , m_source(size_t(source.width) * format.planes)
        , m_target(size_t(target.width) * format.planes)
    {
    }

    void write(const std::byte *rows, size_t rowBytes, int count) override
    {
        for (int y = 0; y < count; ++y, ++m_row) {
            // The order matters: a target row may only be finished after the current row, its
            // last, has been added.
            readRow(reinterpret_cast<const Sample *>(rows + y * rowBytes));
            addRow();
            finishRows();
        }
    }

private:
    void readRow(const Sample *row)
    {
        // Samples keep their own scale. Alpha from 0 to 255 makes the products large, but narrow
        // divides by alpha in the same scale.
        std::copy_n(row, m_source.size(), m_source.begin());
        if (!m_alpha)
            return;
        withPlanes(m_planes, [this](auto planes) {
            for (size_t i = 0; i < m_source.size(); i += planes) {
                for (int p = 0; p < planes - 1; ++p)
                    m_source[i + p] *= m_source[i + planes - 1];
            }
        });
    }

    void addRow()
    {
        // Open target rows are consecutive, so the loop can stop at the first one that begins
        // further down. Finished ones lie before m_firstOpen, which keeps the index into the
        // weights in range.
        for (size_t i = m_firstOpen; i < m_rowTaps.size() && m_rowTaps[i].first <= m_row; ++i) {
            // New sums start at zero. The list grows only to the largest number of rows open at
            // once; later rows reuse cleared ones.
            if (i - m_firstOpen == m_open.size())
                m_open.emplace_back(m_source.size());
            const float weight = m_rowTaps[i].weights[m_row - m_rowTaps[i].first];
            float *sums = m_open[i - m_firstOpen].data();
            for (size_t k = 0; k < m_source.size(); ++k)
                sums[k] += weight * m_source[k];
        }
    }

    void finishRows()
    {
        // One source row may finish several target rows: a picture one row high enlarged to three
        // hands on all three here.
        while (m_firstOpen < m_rowTaps.size() && m_rowTaps[m_firstOpen].last() == m_row) {
            narrow(m_open.front().data());
            // Cleared and moved to the end for reuse, so that the front again belongs to
            // m_firstOpen.
            std::ranges::fill(m_open.front(), 0.0f);
            std::ranges::rotate(m_open, m_open.begin() + 1);
            ++m_firstOpen;
            m_next->write(
                reinterpret_cast<const std::byte *>(m_target.data()), m_target.size() * sizeof(Sample), 1);
        }
    }

    void narrow(const float *row)
    {
        withPlanes(m_planes, [&](auto planes) {
            Sample *to = m_target.data();
            for (const Taps &taps : m_columnTaps) {
                const float *from = row + size_t(taps.first) * planes;
                // Opaque red 200 beside a clear pixel, each weighing 0.5, sums to 25500 with an
                // alpha of 127.5, which gives 200 again and not 100.
                const float alpha = m_alpha ? weightedSum(taps, from + planes - 1, planes) : 1;
                // Fully transparent results get zero colours instead of a division by zero.
                const float scale = alpha > 0 ? 1 / alpha : 0;
                for (int p = 0; p < planes; ++p)
                    *to++ = stored(weightedSum(taps, from + p, planes) * scale);
                // The loop has also divided alpha by itself, so the true value is put in its
                // place.
                if (m_alpha)
                    to[-1] = stored(alpha);
            }
        });
    }

    template <typename Planes> static float weightedSum(const Taps &taps, const float *from, Planes planes)
    {
        float sum = 0;
        for (const float weight : taps.weights) {
            sum += weight * *from;
            from += planes;
        }
        return sum;
    }

    static Sample stored(float value)
    {
        // Adding a half rounds to the nearest. There is no clamp: weights are not negative and add
        // up to 1, so an average stays within the range of its samples. A filter with negative
        // weights would need one.
        if constexpr (std::floating_point<Sample>)
            return value;
        else
            return Sample(value + 0.5f);
    }

    const int m_planes;
    const bool m_alpha;
    const std::vector<Taps> m_rowTaps;
    const std::vector<Taps> m_columnTaps;
    const std::unique_ptr<RowSink> m_next;
    std::vector<float> m_source; // one row, colours multiplied by alpha
    std::vector<Sample> m_target;
    std::vector<std::vector<float>> m_open; // the sums of the target rows from m_firstOpen on
    // The first target row not yet handed on; m_open's front holds its sums.
    size_t m_firstOpen = 0;
    int m_row = 0;
};

} // namespace

std::unique_ptr<RowSink> makeResamplingWriter(
    KXSize source, KXSize target, const LayerFormat &format, std::unique_ptr<RowSink> next)
{
    return withStoredSample(format.type, [&](auto sample) -> std::unique_ptr<RowSink> {
        return std::make_unique<ResamplingWriter<decltype(sample)>>(source, target, format, std::move(next));
    });
}

} // namespace KXImageIO
