#include "PFMImageSource.h"

#include "ImageSourceFactory.h"
#include "textFields.h"

#include <bit>
#include <charconv>

namespace KXImageIO {

bool PFMImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("PF") || probe.startsWith("Pf");
}

void PFMImageSource::loadImageHeader()
{
    std::vector<uint8_t> bytes(4096);
    const int64_t start = stream().tell();
    bytes.resize(stream().read(bytes.data(), bytes.size()));
    ByteCursor header(bytes);
    m_planes = readWord(header) == "PF" ? 3 : 1;
    m_width = readNumber(header);
    m_height = readNumber(header);
    // Only the sign of the scale counts: it tells the order of the bytes.
    const std::string scale = readWord(header);
    float value = 0;
    if (std::from_chars(scale.data(), scale.data() + scale.size(), value).ec != std::errc())
        throw std::runtime_error("Read error: invalid PFM header");
    m_bigEndian = value > 0;
    readLine(header);
    stream().seek(start + int64_t(bytes.size() - header.left()));

    createFrame({.fullSize = {m_width, m_height}, .format = {.planes = m_planes, .type = BitmapType::Float}});
}

// The bottom row comes first.
void PFMImageSource::loadImageData()
{
    std::vector<float> samples(size_t(m_width) * size_t(m_planes));
    readRows(samples.size() * 4, m_height, RowOrder::BottomUp, [&](Row row) {
        ByteCursor words(row);
        for (float &sample : samples) {
            uint32_t word = words.takeInt32();
            sample = std::bit_cast<float>(m_bigEndian ? __builtin_bswap32(word) : word);
        }
        writer().writeLine<float>(samples);
    });
}

} // namespace KXImageIO
