#include "HalvingWriter.h"

#include "Samples.h"

#include <algorithm>
#include <vector>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace KXImageIO {

namespace {

// Averages pairs of pixels with those below them. In a pair, the second pixel follows after so many samples:
// as many as there are planes, or none for a last pixel without neighbour.
template <typename Sample, typename Planes, typename Second>
void averagePairs(
    const Sample *upper, const Sample *lower, Sample *to, int pairs, Planes planes, Second second)
{
    for (int i = 0; i < pairs; ++i, upper += 2 * planes, lower += 2 * planes, to += planes) {
        for (int p = 0; p < planes; ++p) {
            if constexpr (std::floating_point<Sample>)
                to[p] = (upper[p] + upper[p + second] + lower[p] + lower[p + second]) / 4;
            else
                to[p] =
                    Sample((uint32_t(upper[p]) + upper[p + second] + lower[p] + lower[p + second] + 2) / 4);
        }
    }
}

// The same where the last plane is alpha.
template <typename Sample, typename Planes, typename Second>
void averagePairsByAlpha(
    const Sample *upper, const Sample *lower, Sample *to, int pairs, Planes planes, Second second)
{
    constexpr float rounding = std::floating_point<Sample> ? 0 : 0.5f;
    const int alpha = planes - 1;
    for (int i = 0; i < pairs; ++i, upper += 2 * planes, lower += 2 * planes, to += planes) {
        averagePairs(upper, lower, to, 1, planes, second);
        const Sample *const pixels[] = {upper, upper + second, lower, lower + second};
        const auto hasFirstAlpha = [&](const Sample *pixel) { return pixel[alpha] == upper[alpha]; };
        if (std::ranges::all_of(pixels, hasFirstAlpha))
            continue;
        for (int p = 0; p < alpha; ++p) {
            float sum = 0;
            float weights = 0;
            for (const Sample *pixel : pixels) {
                sum += float(pixel[p]) * pixel[alpha];
                weights += pixel[alpha];
            }
            to[p] = Sample(sum / weights + rounding);
        }
    }
}

// Most pictures are RGB in bytes, for which compilers find no quick code. Answers how many pairs are done:
// the last ones are left, since reading them would go beyond the row.
#ifdef __x86_64__
__attribute__((target("ssse3"))) int averagePairsOfRGB(
    const uint8_t *upper, const uint8_t *lower, uint8_t *to, int pairs)
{
    const __m128i neighbours = _mm_setr_epi8(0, 3, 1, 4, 2, 5, 6, 9, 7, 10, 8, 11, -1, -1, -1, -1);
    int done = 0;
    for (; done + 4 <= pairs; done += 2, upper += 12, lower += 12, to += 6) {
        const __m128i above =
            _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i *>(upper)), neighbours);
        const __m128i below =
            _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i *>(lower)), neighbours);
        const __m128i ones = _mm_set1_epi8(1);
        const __m128i sums = _mm_add_epi16(_mm_maddubs_epi16(above, ones), _mm_maddubs_epi16(below, ones));
        const __m128i averages = _mm_srli_epi16(_mm_add_epi16(sums, _mm_set1_epi16(2)), 2);
        _mm_storel_epi64(reinterpret_cast<__m128i *>(to), _mm_packus_epi16(averages, averages));
    }
    return done;
}
const bool hasQuickRGB = __builtin_cpu_supports("ssse3");
#else
int averagePairsOfRGB(const uint8_t *, const uint8_t *, uint8_t *, int)
{
    return 0;
}
constexpr bool hasQuickRGB = false;
#endif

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
        const int pairs = m_source.width / 2;
        const bool hasLast = m_source.width % 2 == 1;
        withPlanes(m_planes, [&](auto planes) {
            const size_t last = size_t(pairs) * 2 * planes;
            Sample *const toLast = to + size_t(pairs) * planes;
            if (m_alpha) {
                averagePairsByAlpha(upper, lower, to, pairs, planes, planes);
                averagePairsByAlpha(upper + last, lower + last, toLast, hasLast, planes, 0);
            } else {
                const size_t done = averageQuickly(upper, lower, to, pairs);
                averagePairs(upper + done * 2 * planes, lower + done * 2 * planes, to + done * planes,
                    pairs - int(done), planes, planes);
                averagePairs(upper + last, lower + last, toLast, hasLast, planes, 0);
            }
        });
    }

    int averageQuickly(const Sample *upper, const Sample *lower, Sample *to, int pairs) const
    {
        if constexpr (std::same_as<Sample, uint8_t>)
            return m_planes == 3 && hasQuickRGB ? averagePairsOfRGB(upper, lower, to, pairs) : 0;
        else
            return 0;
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
