#include "FilterWriter.h"

#include "RowSink.h"
#include "Samples.h"

#include <algorithm>
#include <stdexcept>

namespace KXImageIO {

FilterWriter::FilterWriter(const Layer &layer, KXSize source, std::unique_ptr<RowSink> sink)
    : m_source(source)
    , m_rowFormat(layer.m_rowFormat)
    , m_format(layer.format())
    , m_sink(std::move(sink))
    , m_converted(source.width * storedPixelBytes(m_format))
{
}

FilterWriter::~FilterWriter() = default;

template <typename T>
void FilterWriter::writeLines(const T *rows, size_t rowBytes, int count, PackedScanlineType order)
{
    if (rowBytes < size_t(m_source.width) * m_rowFormat.planes * sizeof(T))
        throw std::invalid_argument("a row of pixels is too short");
    count = std::min(count, m_source.height - m_row);
    if (count <= 0)
        return;

    withStoredSample(m_format.type, [&](auto sample) {
        using Stored = decltype(sample);
        if (std::same_as<T, Stored> && order == PackedScanlineType::Layer && !m_rowFormat.palette) {
            m_sink->write(reinterpret_cast<const std::byte *>(rows), rowBytes, count);
            return;
        }
        for (int y = 0; y < count; ++y) {
            const T *row = rowAt(rows, y, rowBytes);
            if (m_rowFormat.palette)
                lookUpRow(row);
            else
                convertRow<T, Stored>(row, order);
            m_sink->write(m_converted.data(), m_converted.size(), 1);
        }
    });
    m_row += count;
}

template <typename T, typename Stored> void FilterWriter::convertRow(const T *row, PackedScanlineType order)
{
    auto *to = reinterpret_cast<Stored *>(m_converted.data());
    const int planes = m_format.planes;
    std::transform(row, row + size_t(m_source.width) * planes, to, convertedSample<Stored, T>);
    const bool swaps = order == PackedScanlineType::BGR && planes >= 3;
    for (int x = 0; swaps && x < m_source.width; ++x, to += planes)
        std::swap(to[0], to[2]);
}

// Indices become colours. Those that the palette lacks become black.
template <typename T> void FilterWriter::lookUpRow(const T *row)
{
    const bool alphaPlane = m_rowFormat.alpha && m_rowFormat.planes > 1;
    const bool hasAlpha = m_format.alpha;
    const int step = m_rowFormat.planes;
    const std::span<const Color> colors(*m_rowFormat.palette);
    withPlanes(m_format.planes, [&, width = m_source.width](auto planes) {
        auto *to = reinterpret_cast<uint8_t *>(m_converted.data());
        for (const T *from = row, *end = row + size_t(width) * step; from != end;
             from += step, to += planes) {
            const double index = *from;
            const Color color = index >= 0 && index < colors.size() ? colors[size_t(index)] : Color();
            to[0] = color.red;
            if (planes >= 3) {
                to[1] = color.green;
                to[2] = color.blue;
            }
            if (hasAlpha)
                to[planes - 1] = alphaPlane ? convertedSample<uint8_t>(from[step - 1]) : color.alpha;
        }
    });
}

template void FilterWriter::writeLines(const uint8_t *, size_t, int, PackedScanlineType);
template void FilterWriter::writeLines(const uint16_t *, size_t, int, PackedScanlineType);
template void FilterWriter::writeLines(const uint32_t *, size_t, int, PackedScanlineType);
template void FilterWriter::writeLines(const float *, size_t, int, PackedScanlineType);
template void FilterWriter::writeLines(const double *, size_t, int, PackedScanlineType);

} // namespace KXImageIO
