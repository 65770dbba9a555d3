#include "HalvingWriter.h"

#include "Samples.h"

#include <vector>

namespace KXImageIO {

namespace {

// Sums of four samples, and of four samples times alpha.
template <typename Sample> using Sum = std::conditional_t<std::floating_point<Sample>, float, uint32_t>;

template <typename Sample> Sample quarter(Sum<Sample> sum)
{
    if constexpr (std::floating_point<Sample>)
        return sum / 4;
    else
        return Sample((sum + 2) / 4);
}

template <typename Sample> class HalvingWriter : public RowSink {
public:
    HalvingWriter(KXSize source, const LayerFormat &format, std::unique_ptr<RowSink> next)
        : m_source(source)
        , m_planes(format.planes)
        , m_alpha(format.alpha)
        , m_next(std::move(next))
    {
    }

    void write(const std::byte *rows, size_t rowBytes, int count) override
    {
        const size_t halvedSamples = size_t(halvedSize(m_source).width) * m_planes;
        m_halved.resize(halvedSamples * (count / 2 + 1));
        int halvedRows = 0;
        for (int y = 0; y < count; ++y, ++m_row) {
            const Sample *row = reinterpret_cast<const Sample *>(rows + y * rowBytes);
            const bool isUpper = m_row % 2 == 0;
            if (isUpper)
                m_upper = row;
            if (!isUpper || m_row + 1 == m_source.height)
                halve(m_upper, row, m_halved.data() + halvedRows++ * halvedSamples);
        }
        if (m_row % 2 == 1)
            keepUpper();
        if (halvedRows > 0)
            m_next->write(reinterpret_cast<const std::byte *>(m_halved.data()),
                halvedSamples * sizeof(Sample), halvedRows);
    }

private:
    // The caller's rows are gone when the lower one arrives.
    void keepUpper()
    {
        m_kept.assign(m_upper, m_upper + size_t(m_source.width) * m_planes);
        m_upper = m_kept.data();
    }

    void halve(const Sample *upper, const Sample *lower, Sample *to) const
    {
        for (int x = 0; x < m_source.width; x += 2, to += m_planes) {
            const size_t left = size_t(x) * m_planes;
            const size_t right = x + 1 < m_source.width ? left + m_planes : left;
            const Sample *const pixels[] = { upper + left, upper + right, lower + left, lower + right };
            if (m_alpha)
                averageByAlpha(pixels, to);
            else
                average(pixels, to, m_planes);
        }
    }

    static void average(const Sample *const (&pixels)[4], Sample *to, int planes)
    {
        for (int p = 0; p < planes; ++p)
            to[p] = quarter<Sample>(Sum<Sample>(pixels[0][p]) + pixels[1][p] + pixels[2][p] + pixels[3][p]);
    }

    void averageByAlpha(const Sample *const (&pixels)[4], Sample *to) const
    {
        const int colors = m_planes - 1;
        float weights = 0;
        for (const Sample *pixel : pixels)
            weights += pixel[colors];
        to[colors] = quarter<Sample>(Sum<Sample>(weights));
        for (int p = 0; p < colors; ++p) {
            float sum = 0;
            for (const Sample *pixel : pixels)
                sum += float(pixel[p]) * pixel[colors];
            to[p] =
                weights > 0 ? Sample(sum / weights + (std::floating_point<Sample> ? 0.0f : 0.5f)) : Sample(0);
        }
    }

    const KXSize m_source;
    const int m_planes;
    const bool m_alpha;
    const std::unique_ptr<RowSink> m_next;
    int m_row = 0;
    const Sample *m_upper = nullptr;
    std::vector<Sample> m_kept;
    std::vector<Sample> m_halved;
};

} // namespace

std::unique_ptr<RowSink> makeHalvingWriter(
    KXSize source, const LayerFormat &format, std::unique_ptr<RowSink> next)
{
    return withStoredSample(format.type, [&](auto sample) -> std::unique_ptr<RowSink> {
        return std::make_unique<HalvingWriter<decltype(sample)>>(source, format, std::move(next));
    });
}

} // namespace KXImageIO
