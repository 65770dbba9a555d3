#include "PPMImageSource.h"

#include "ImageSourceFactory.h"
#include "textFields.h"

#include <array>
#include <limits>

namespace KXImageIO {

bool PPMImageSource::checkImageFormat(const Probe &probe)
{
    constexpr std::string_view kinds = "123456789AX";
    return probe.startsWith("P") && probe.header.size() > 3 && kinds.find(char(probe.header[1])) != kinds.npos
        && probe.header[2] <= ' ';
}

void PPMImageSource::loadImageHeader()
{
    constexpr size_t longestHeader = 65536;
    std::array<char, 2> magic;
    stream().readExactly(magic.data(), magic.size());
    m_kind = magic[1];
    const int64_t start = stream().tell();
    std::vector<uint8_t> beginning(isText() ? 0 : longestHeader);
    const size_t size = stream().read(beginning.data(), beginning.size());
    if (isText())
        m_text.emplace(stream());

    ByteCursor header(m_text ? m_text->bytes() : std::span<const uint8_t>(beginning).first(size));
    const size_t length = header.left();
    skipSpace(header);
    if (m_kind == '7' && header.peek() > '9')
        readNamedFields(header);
    else
        readNumbers(header);
    header.takeByte(); // the one white space before the samples
    if (m_planes < 1 || m_planes > 4 || m_maximum < 1 || m_maximum > UINT16_MAX)
        throw std::runtime_error("Image format not supported");

    if (isText())
        m_samples = header;
    stream().seek(start + int64_t(length - header.left()));
    if (m_kind == 'X')
        readPalette();
    createFrame({.fullSize = {m_width, m_height}, .format = layerFormat()});
}

void PPMImageSource::readNumbers(ByteCursor &header)
{
    m_width = readNumber(header);
    m_height = readNumber(header);
    if (!isBitmap())
        m_maximum = readNumber(header);
    if (m_kind == '3' || m_kind == '6')
        m_planes = 3;
    if (m_kind == 'A')
        m_planes = readNumber(header);
    if (m_kind == 'X') {
        // Some more numbers; the first, above 255, tells the transparent colour.
        int count = readNumber(header);
        for (int i = 0; i < count; ++i) {
            int number = readNumber(header);
            if (i == 0)
                m_transparentIndex = number - 256;
        }
    }
}

void PPMImageSource::readNamedFields(ByteCursor &header)
{
    for (std::string name; (name = readWord(header)) != "ENDHDR";) {
        if (name == "WIDTH")
            m_width = readNumber(header);
        else if (name == "HEIGHT")
            m_height = readNumber(header);
        else if (name == "DEPTH")
            m_planes = readNumber(header);
        else if (name == "MAXVAL")
            m_maximum = readNumber(header);
        else if (readWord(header).empty())
            throw EndOfData();
    }
}

void PPMImageSource::readPalette()
{
    std::vector<uint8_t> table(size_t(m_maximum + 1) * 3);
    stream().readExactly(table.data(), table.size());
    m_palette = std::make_shared<Palette>(256, Color{255, 255, 255});
    for (size_t i = 0; i < m_palette->size() && i * 3 < table.size(); ++i)
        (*m_palette)[i] = {table[i * 3], table[i * 3 + 1], table[i * 3 + 2]};
    if (m_transparentIndex >= 0 && m_transparentIndex < 256)
        (*m_palette)[size_t(m_transparentIndex)].alpha = 0;
}

LayerFormat PPMImageSource::layerFormat() const
{
    LayerFormat format;
    format.planes = m_planes;
    format.alpha = m_planes == 2 || m_planes == 4;
    format.colorModel = m_planes > 2 ? ColorModel::RGB : ColorModel::Grey;
    format.type = m_maximum > UINT8_MAX ? BitmapType::UInt16 : BitmapType::UInt8;
    if (m_palette) {
        format.type = BitmapType::UInt8;
        format.colorModel = ColorModel::Indexed;
        format.palette = m_palette;
    }
    return format;
}

void PPMImageSource::loadImageData()
{
    const bool words = m_maximum > UINT8_MAX && !m_palette;
    if (isText())
        words ? loadText<uint16_t>() : loadText<uint8_t>();
    else if (isBitmap())
        loadBits();
    else
        words ? loadWords() : loadBytes();
}

template <typename Sample> Sample PPMImageSource::scaled(int value) const
{
    constexpr int64_t full = std::numeric_limits<Sample>::max();
    return Sample((std::min(value, m_maximum) * full + m_maximum / 2) / m_maximum);
}

template <typename Sample> void PPMImageSource::loadText()
{
    std::vector<Sample> row(samplesPerRow());
    for (int y = 0; y < m_height; ++y) {
        checkAborting();
        for (Sample &sample : row)
            sample = scaled<Sample>(readSample());
        writer().writeLine<Sample>(row);
    }
}

int PPMImageSource::readSample()
{
    if (m_kind != '1')
        return readNumber(m_samples);
    // Nothing needs to part the digits of a bitmap, in which 1 is black.
    skipSpace(m_samples);
    return m_samples.takeByte() == '0' ? 1 : 0;
}

void PPMImageSource::loadBits()
{
    std::vector<uint8_t> pixels(size_t(m_width), 0);
    readRows((pixels.size() + 7) / 8, m_height, RowOrder::TopDown, [&](Row row) {
        for (size_t x = 0; x < pixels.size(); ++x)
            pixels[x] = row[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
        writer().writeLine<uint8_t>(pixels);
    });
}

void PPMImageSource::loadBytes()
{
    std::array<uint8_t, 256> levels;
    for (int i = 0; i < 256; ++i)
        levels[size_t(i)] = m_palette ? uint8_t(i) : scaled<uint8_t>(i);
    readRows(samplesPerRow(), m_height, RowOrder::TopDown, [&](Row row) {
        for (uint8_t &sample : row)
            sample = levels[sample];
        writer().writeLine<uint8_t>(row);
    });
}

void PPMImageSource::loadWords()
{
    std::vector<uint16_t> samples(samplesPerRow());
    readRows(samples.size() * 2, m_height, RowOrder::TopDown, [&](Row row) {
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = scaled<uint16_t>(row[2 * i] << 8 | row[2 * i + 1]);
        writer().writeLine<uint16_t>(samples);
    });
}

} // namespace KXImageIO
