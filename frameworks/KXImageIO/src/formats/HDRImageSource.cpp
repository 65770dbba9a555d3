#include "HDRImageSource.h"

#include "ImageSourceFactory.h"
#include "textFields.h"

#include <array>
#include <cmath>

namespace KXImageIO {

namespace {

constexpr size_t bytesPerPixel = 4; // red, green, blue, exponent

// Its rows hold all reds, then all greens, blues and exponents.
class ScanlineDecoder {
public:
    explicit ScanlineDecoder(ByteCursor data)
        : m_data(data)
    {
    }

    size_t left() const { return m_data.left(); }

    void decode(std::span<uint8_t> row)
    {
        const size_t width = row.size() / bytesPerPixel;
        if (width >= 8 && width < 32768 && startsPlanes())
            decodePlanes(row, width);
        else
            decodePixels(row, width);
    }

private:
    bool startsPlanes() const
    {
        auto head = ByteCursor(m_data).take(3);
        return head[0] == 2 && head[1] == 2 && head[2] < 128;
    }

    // Each plane in runs.
    void decodePlanes(std::span<uint8_t> row, size_t width)
    {
        m_data.take(2);
        if (m_data.takeBigEndian(2) != width)
            throw EndOfData();
        for (size_t plane = 0; plane < bytesPerPixel; ++plane) {
            for (size_t x = 0; x < width;) {
                size_t count = m_data.takeByte();
                const bool repeats = count > 128;
                count = repeats ? count - 128 : count;
                if (count == 0 || count > width - x)
                    throw std::runtime_error("Broken run lengths");
                uint8_t *to = &row[plane * width + x];
                if (repeats)
                    std::fill_n(to, count, m_data.takeByte());
                else
                    std::ranges::copy(m_data.take(count), to);
                x += count;
            }
        }
    }

    // Whole pixels. One of 1, 1, 1 repeats the pixel before it; several in a row make up a longer count.
    void decodePixels(std::span<uint8_t> row, size_t width)
    {
        std::span<const uint8_t> pixel;
        int shift = 0;
        for (size_t x = 0; x < width;) {
            const auto next = m_data.take(bytesPerPixel);
            const bool repeats = x > 0 && next[0] == 1 && next[1] == 1 && next[2] == 1;
            const size_t end = std::min(x + (repeats ? size_t(next[3]) << shift : 1), width);
            pixel = repeats ? pixel : next;
            shift = repeats ? std::min(shift + 8, 24) : 0;
            for (; x < end; ++x) {
                for (size_t plane = 0; plane < bytesPerPixel; ++plane)
                    row[plane * width + x] = pixel[plane];
            }
        }
    }

    ByteCursor m_data;
};

// A pixel's sample is (mantissa * 2 ^ (exponent - 136)) ^ (1 / 2.2), which makes it ready for display. The
// power of a product is the product of the powers.
struct Powers {
    std::array<float, 256> mantissa;
    std::array<float, 256> exponent;

    Powers()
    {
        constexpr double gamma = 1 / 2.2;
        for (int i = 0; i < 256; ++i) {
            mantissa[size_t(i)] = float(std::pow(i, gamma));
            exponent[size_t(i)] = i == 0 ? 0 : float(std::exp2((i - 136) * gamma));
        }
    }
};

} // namespace

bool HDRImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("#?");
}

void HDRImageSource::loadImageHeader()
{
    constexpr size_t longestHeader = 64 * 1024;
    std::vector<uint8_t> bytes(longestHeader);
    bytes.resize(stream().read(bytes.data(), bytes.size()));
    ByteCursor header(bytes);
    bool hasFormat = false;
    for (std::string line; !(line = readLine(header)).empty();)
        hasFormat |= line == "FORMAT=32-bit_rle_rgbe";
    if (!hasFormat)
        throw std::runtime_error("Image format not supported");
    readResolution(header);
    stream().seek(int64_t(bytes.size() - header.left()));

    createFrame({.fullSize = {m_width, m_height}, .format = {.planes = 3, .type = BitmapType::Float}});
    setUTI("public.hdr");
    if (m_orientation != 1)
        setOrientation(m_orientation);
}

// "-Y 200 +X 300": 200 scanlines from the top down, each of 300 pixels from left to right.
void HDRImageSource::readResolution(ByteCursor &header)
{
    const std::string scanlines = readWord(header);
    m_height = readNumber(header);
    const std::string pixels = readWord(header);
    m_width = readNumber(header);
    readLine(header);

    // In the order of the orientations that EXIF numbers from 1.
    constexpr std::string_view directions[] = {
        "-Y+X", "-Y-X", "+Y-X", "+Y+X", "+X-Y", "-X-Y", "-X+Y", "+X+Y"};
    auto found = std::ranges::find(directions, scanlines + pixels);
    if (found == std::end(directions))
        throw std::runtime_error("Image format not supported");
    m_orientation = int(found - std::begin(directions)) + 1;
}

void HDRImageSource::loadImageData()
{
    static const Powers powers;
    const size_t width = size_t(m_width);
    // At worst, every sample has a count of its own.
    const size_t longestRow = (width + 1) * bytesPerPixel * 2;
    std::vector<uint8_t> window;
    std::vector<uint8_t> row(width * bytesPerPixel);
    std::vector<float> samples(width * 3);
    ScanlineDecoder decoder{ByteCursor(window)};
    for (int y = 0; y < m_height; ++y) {
        checkAborting();
        if (decoder.left() < longestRow)
            decoder = ScanlineDecoder(ByteCursor(moveWindow(window, decoder.left(), longestRow)));
        decoder.decode(row);
        float *to = samples.data();
        for (const uint8_t *from = row.data(); from != row.data() + width; ++from, to += 3) {
            const float exponent = powers.exponent[from[3 * width]];
            to[0] = powers.mantissa[from[0]] * exponent;
            to[1] = powers.mantissa[from[width]] * exponent;
            to[2] = powers.mantissa[from[2 * width]] * exponent;
        }
        writer().writeLine<float>(samples);
    }
}

// Keeps what is left of it, and fills it up with what follows in the file.
std::span<const uint8_t> HDRImageSource::moveWindow(
    std::vector<uint8_t> &window, size_t left, size_t longestRow)
{
    constexpr size_t usualSize = 256 * 1024;
    window.erase(window.begin(), window.end() - ptrdiff_t(left));
    window.resize(std::max(usualSize, 2 * longestRow));
    window.resize(left + stream().read(window.data() + left, window.size() - left));
    return window;
}

} // namespace KXImageIO
