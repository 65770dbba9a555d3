#include "SGIImageSource.h"

#include "ImageSourceFactory.h"

namespace KXImageIO {

namespace {

constexpr int64_t sgiHeaderSize = 512;

template <typename Sample> Sample takeSample(ByteCursor &data)
{
    return Sample(data.takeBigEndian(sizeof(Sample)));
}

// Samples stand step apart. A count has the size of a sample; its bit 7 tells that as many others follow.
template <typename Sample> void decodeRuns(ByteCursor data, Sample *samples, int count, int step)
{
    for (const Sample *end = samples + ptrdiff_t(count) * step; samples != end;) {
        const int head = takeSample<Sample>(data);
        const int length = head & 127;
        if (length == 0)
            return;
        if (length > (end - samples) / step)
            throw std::runtime_error("ImproperImageHeader");
        const bool repeats = (head & 128) == 0;
        Sample value = 0;
        for (int i = 0; i < length; ++i, samples += step) {
            if (i == 0 || !repeats)
                value = takeSample<Sample>(data);
            *samples = value;
        }
    }
}

} // namespace

bool SGIImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("\x01\xDA");
}

void SGIImageSource::loadImageHeader()
{
    constexpr int64_t colorMapKindOffset = 104;
    stream().readInt16BE(); // magic number
    const uint8_t storage = stream().readByte();
    m_sampleBytes = stream().readByte();
    const int dimensions = stream().readInt16BE();
    m_width = stream().readInt16BE();
    m_height = stream().readInt16BE();
    const int depth = stream().readInt16BE();
    stream().seek(colorMapKindOffset);
    const uint32_t colorMapKind = stream().readInt32BE();

    if (storage > 1 || m_sampleBytes < 1 || m_sampleBytes > 2)
        throw std::runtime_error("Image format not supported");
    if (colorMapKind != 0)
        throw std::runtime_error("No colormap support");
    m_runLengths = storage == 1;
    m_channels = dimensions == 3 ? depth : 1;
    if (m_channels != 1 && m_channels != 3 && m_channels != 4)
        throw std::runtime_error("Invalid channel count");

    createFrame({.fullSize = {m_width, m_height},
        .format = {.planes = m_channels,
            .type = m_sampleBytes == 2 ? BitmapType::UInt16 : BitmapType::UInt8,
            .alpha = m_channels == 4}});
    setUTI("com.sgi.sgi-image");
}

void SGIImageSource::loadImageData()
{
    readScanlineTable();
    if (stream().tell() >= stream().size())
        throw EndOfData();
    m_sampleBytes == 2 ? loadRows<uint16_t>() : loadRows<uint8_t>();
    if (m_incomplete)
        throw EndOfData();
}

void SGIImageSource::readScanlineTable()
{
    m_scanlines.resize(size_t(m_height) * size_t(m_channels));
    stream().seek(sgiHeaderSize);
    if (m_runLengths) {
        for (Scanline &scanline : m_scanlines)
            scanline.offset = stream().readInt32BE();
        for (Scanline &scanline : m_scanlines)
            scanline.length = stream().readInt32BE();
        return;
    }
    int64_t offset = sgiHeaderSize;
    for (Scanline &scanline : m_scanlines) {
        scanline = {offset, size_t(m_width) * size_t(m_sampleBytes)};
        offset += int64_t(scanline.length);
    }
}

template <typename Sample> void SGIImageSource::loadRows()
{
    std::vector<Sample> row(size_t(m_width) * size_t(m_channels));
    for (int y = m_height; y-- > 0;) {
        checkAborting();
        std::ranges::fill(row, 0);
        for (int channel = 0; channel < m_channels; ++channel)
            loadScanline(m_scanlines[size_t(channel * m_height + y)], row.data() + channel);
        writer().writeLine<Sample>(row);
    }
}

template <typename Sample> void SGIImageSource::loadScanline(const Scanline &scanline, Sample *row)
{
    // At worst, every sample has a count of its own, and one more ends the scanline.
    const size_t longest = (size_t(m_width) * 2 + 1) * sizeof(Sample);
    if (scanline.length > longest)
        throw std::runtime_error("ImproperImageHeader");
    std::vector<uint8_t> bytes(scanline.length);
    stream().seek(scanline.offset);
    bytes.resize(stream().read(bytes.data(), bytes.size()));

    ByteCursor data(bytes);
    try {
        if (m_runLengths)
            return decodeRuns(data, row, m_width, m_channels);
        for (int x = 0; x < m_width; ++x)
            row[x * m_channels] = takeSample<Sample>(data);
    } catch (const EndOfData &) {
        m_incomplete = true;
    }
}

} // namespace KXImageIO
