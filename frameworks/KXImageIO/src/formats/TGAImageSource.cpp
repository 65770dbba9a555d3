/*
 * Reads Truevision pictures: a header of 18 bytes, an optional id and colour map, then pixels that
 * are plain or packed in runs. startPicture takes in the header, sets the members that describe
 * the picture and creates its frame, which leaves the stream at the pixels. loadPicture must
 * follow it and sends the rows through writePixels to the writer. The first start happens in
 * loadImageHeader, later ones in loadImageData for as long as anotherFollows finds a plausible
 * header behind the last picture.
 */
#include "TGAImageSource.h"

#include "ByteCursor.h"
#include "ImageSourceFactory.h"
#include "WholeFile.h"

#include <array>

namespace KXImageIO {

namespace {

constexpr size_t tgaHeaderSize = 18;

enum Kind { Mapped = 1, TrueColor = 2, Grey = 3 };

struct Header {
    int idLength;
    int colorMapType;
    int imageType; // a kind, and 8 for run lengths
    int firstColor;
    int colors;
    int bitsPerColor;
    int width;
    int height;
    int bitsPerPixel;
    int descriptor;

    explicit Header(ByteCursor bytes)
    {
        idLength = bytes.takeByte();
        colorMapType = bytes.takeByte();
        imageType = bytes.takeByte();
        firstColor = bytes.takeInt16();
        colors = bytes.takeInt16();
        bitsPerColor = bytes.takeByte();
        bytes.take(4); // position on a screen
        width = bytes.takeInt16();
        height = bytes.takeInt16();
        bitsPerPixel = bytes.takeByte();
        descriptor = bytes.takeByte();
    }

    int kind() const { return imageType & 7; }
    bool hasRunLengths() const { return imageType & 8; }
    int pixelBytes() const { return (bitsPerPixel + 7) / 8; }

    // What the pixels take at least.
    int64_t leastBytes() const
    {
        // A packet covers at most 128 pixels and takes a head byte and at least one pixel. For 640
        // x 480 in 24 bits that makes 307200 / 128 * 4 = 9600 bytes, against 921600 without runs.
        // The division rounds down, so the result stays a lower bound.
        constexpr int longestRun = 128;
        const int64_t pixels = int64_t(width) * height;
        return hasRunLengths() ? pixels / longestRun * (1 + pixelBytes()) : pixels * pixelBytes();
    }

    // The format has no signature, so every field must make sense.
    bool isValid() const
    {
        const int bits = bitsPerPixel;
        // Mapped pixels are indices of one byte and useless without a map, so the map's entries
        // are checked for them alone. Grey pixels of 16 bits are grey and alpha.
        const bool knownPixels = kind() == Mapped ? bits == 8 && colorMapType == 1 && hasKnownColors()
            : kind() == TrueColor                 ? bits == 15 || bits == 16 || bits == 24 || bits == 32
            : kind() == Grey                      ? bits == 8 || bits == 16
                                                  : false;
        constexpr int interleaving = 0xC0;
        return knownPixels && (imageType & ~(7 | 8)) == 0 && colorMapType <= 1 && width > 0 && height > 0
            && (descriptor & interleaving) == 0;
    }

private:
    bool hasKnownColors() const
    {
        const int bits = bitsPerColor;
        return colors > 0 && (bits == 8 || bits == 15 || bits == 16 || bits == 24 || bits == 32);
    }
};

// Each packet is one pixel repeated or a run of different ones. It may go on in the next row.
class PacketDecoder {
public:
    PacketDecoder(std::span<const uint8_t> data, size_t pixelBytes)
        : m_data(data)
        , m_pixelBytes(pixelBytes)
    {
    }

    // Fills a row, whose size must be a multiple of the pixel size. The packet's state outlasts
    // the call: one of 100 pixels that starts with 30 left in the row gives the other 70 to the
    // next. openPacket has taken the first pixel already; the following ones are taken here unless
    // the packet repeats.
    void decode(std::span<uint8_t> row)
    {
        for (auto to = row.begin(); to != row.end(); --m_pixelsLeft) {
            if (m_pixelsLeft == 0)
                openPacket();
            else if (!m_repeats)
                m_pixel = m_data.take(m_pixelBytes);
            to = std::ranges::copy(m_pixel, to).out;
        }
    }

    size_t left() const { return m_data.left(); }

private:
    void openPacket()
    {
        uint8_t head = m_data.takeByte();
        // The top bit marks a repeated pixel, the others hold the count less one: 0x83 is one
        // pixel shown four times, 0x03 four different ones.
        m_repeats = head & 128;
        m_pixelsLeft = (head & 127) + 1;
        m_pixel = m_data.take(m_pixelBytes);
    }

    ByteCursor m_data;
    size_t m_pixelBytes;
    int m_pixelsLeft = 0;
    bool m_repeats = false;
    std::span<const uint8_t> m_pixel;
};

// Five bits a colour, blue in the lowest.
Color colorOf15Bits(int value)
{
    // Adding 15, about half of 31, rounds to the nearest: 16 becomes 4095 / 31 = 132, and 31
    // becomes 255. The mask also drops the sixteenth bit, so it has no effect on the colour.
    auto scaled = [](int bits) { return uint8_t(((bits & 31) * 255 + 15) / 31); };
    return {scaled(value >> 10), scaled(value >> 5), scaled(value)};
}

Color takeColor(ByteCursor &data, int bits)
{
    if (bits == 15 || bits == 16)
        return colorOf15Bits(data.takeInt16());
    // Wider entries stand as blue, green, red and, with 32 bits, alpha.
    auto bytes = data.take(size_t(bits / 8));
    if (bits == 8)
        return {bytes[0], bytes[0], bytes[0]};
    return {bytes[2], bytes[1], bytes[0], bits == 32 ? bytes[3] : uint8_t(255)};
}

} // namespace

bool TGAImageSource::checkImageFormat(const Probe &probe)
{
    // The size comes first because Header takes all 18 bytes.
    return probe.header.size() >= tgaHeaderSize && Header(ByteCursor(probe.header)).isValid();
}

void TGAImageSource::loadImageHeader()
{
    startPicture();
}

void TGAImageSource::loadImageData()
{
    loadPicture();
    // loadImageHeader has started the first picture, so loading comes before the search for
    // another.
    while (anotherFollows()) {
        startPicture();
        loadPicture();
    }
}

void TGAImageSource::startPicture()
{
    std::array<uint8_t, tgaHeaderSize> bytes;
    stream().readExactly(bytes.data(), bytes.size());
    const Header header{ByteCursor(bytes)};
    if (!header.isValid())
        throw std::runtime_error("ImproperImageHeader");

    constexpr int fromRight = 0x10;
    constexpr int fromTop = 0x20;
    m_width = header.width;
    m_height = header.height;
    m_pixelBytes = size_t(header.pixelBytes());
    m_runLengths = header.hasRunLengths();
    m_rightToLeft = header.descriptor & fromRight;
    m_order = header.descriptor & fromTop ? RowOrder::TopDown : RowOrder::BottomUp;

    stream().seek(stream().tell() + header.idLength);
    std::shared_ptr<Palette> palette;
    // A picture that isn't Mapped may bring a map too. Reading it moves the stream on to the
    // pixels, though the format takes no notice of it.
    if (header.colorMapType == 1)
        palette = readPalette(header.firstColor, header.colors, header.bitsPerColor);

    // Starts afresh, or a palette of the picture before would stay.
    m_format = {};
    // Alpha comes with 16 bits in grey pictures and with 32 in others, so a true colour pixel of
    // 16 bits has none.
    m_format.alpha = header.bitsPerPixel == (header.kind() == Grey ? 16 : 32);
    m_format.planes = (header.kind() == TrueColor ? 3 : 1) + m_format.alpha;
    if (header.kind() == Mapped) {
        m_format.colorModel = ColorModel::Indexed;
        m_format.palette = palette;
    }
    createFrame({.fullSize = {m_width, m_height}, .format = m_format});
    setUTI("com.truevision.tga-image");
}

// The colours of the indices from the first one on; those below are black.
std::shared_ptr<Palette> TGAImageSource::readPalette(int first, int length, int entryBits)
{
    // The whole map is read, even entries past 256, because the pixels begin behind it.
    std::vector<uint8_t> bytes(size_t(length) * size_t((entryBits + 7) / 8));
    stream().readExactly(bytes.data(), bytes.size());
    auto palette = std::make_shared<Palette>(256);
    ByteCursor entries(bytes);
    // A byte can't reach an index above 255. With first 250 and length 10, end is 256 and six
    // entries are filled; with first 300 the span is empty.
    const int end = std::min(first + length, 256);
    const auto colors = std::span(*palette).first(size_t(end)).subspan(size_t(std::min(first, end)));
    for (Color &color : colors)
        color = takeColor(entries, entryBits);
    // Some programs leave the fourth byte unset.
    if (std::ranges::all_of(colors, [](const Color &color) { return color.alpha == 0; })) {
        for (Color &color : colors)
            color.alpha = 255;
    }
    return palette;
}

// As hasAnyBit, of packed pixels.
bool TGAImageSource::hasAlphaInRuns(std::span<const uint8_t> data) const
{
    // Works on a decoder of its own, so loadPicture can unpack the same bytes again from the
    // start. The steps of 4 need pixels of four bytes, which the caller checks first. When the
    // data ends early, the pixels up to there decide.
    PacketDecoder decoder(data, m_pixelBytes);
    std::vector<uint8_t> row(size_t(m_width) * m_pixelBytes);
    try {
        for (int y = 0; y < m_height; ++y) {
            checkAborting();
            decoder.decode(row);
            for (size_t i = 3; i < row.size(); i += 4) {
                if (row[i] != 0)
                    return true;
            }
        }
    } catch (const EndOfData &) {
    }
    return false;
}

void TGAImageSource::loadPicture()
{
    constexpr uint32_t alphaOfPixel = 0xFF000000;
    const size_t rowBytes = size_t(m_width) * m_pixelBytes;
    auto writeRow = [this](Row row) { writePixels(row); };
    if (!m_runLengths) {
        // Must be known before the first row is written, since writePixels goes by it. It is set
        // when every fourth byte is 0, which would make the whole picture invisible.
        m_isOpaque = m_pixelBytes == 4 && !hasAnyBit(alphaOfPixel, rowBytes, m_height);
        return readRows(rowBytes, m_height, m_order, writeRow);
    }

    const WholeFile file(stream());
    m_isOpaque = m_pixelBytes == 4 && !hasAlphaInRuns(file.bytes());
    const auto decoder =
        decodeRows(PacketDecoder(file.bytes(), m_pixelBytes), rowBytes, m_height, m_order, writeRow);
    // Goes back over what the decoder left unused, so that anotherFollows looks right behind the
    // last packet. From position 1000 with 200 bytes left it goes to 800.
    stream().seek(stream().tell() - int64_t(decoder.left()));
}

void TGAImageSource::writePixels(Row row)
{
    for (size_t i = 3; m_isOpaque && i < row.size(); i += 4)
        row[i] = 255;
    if (m_rightToLeft) {
        // Reversing the whole row also reverses the bytes of each pixel, and the loop undoes that:
        // B1 G1 R1 B2 G2 R2 turns into R2 G2 B2 R1 G1 B1, then into B2 G2 R2 B1 G1 R1.
        std::ranges::reverse(row);
        for (size_t i = 0; i < row.size(); i += m_pixelBytes)
            std::ranges::reverse(row.subspan(i, m_pixelBytes));
    }
    // Two bytes without alpha are a packed colour, which has to be spread out below. Two bytes
    // with alpha are grey and go out as they are.
    if (m_pixelBytes != 2 || m_format.alpha)
        return writer().writeLine<uint8_t>(row, PackedScanlineType::BGR);

    m_colors.clear();
    for (ByteCursor pixels(row); pixels.left() > 0;) {
        Color color = colorOf15Bits(pixels.takeInt16());
        m_colors.insert(m_colors.end(), {color.red, color.green, color.blue});
    }
    writer().writeLine<uint8_t>(m_colors);
}

// A file of the format's second version ends with a signature, and what stands before it isn't a picture.
// Other files may end with anything.
bool TGAImageSource::anotherFollows()
{
    // The length is given because the signature ends with a zero byte that belongs to it. It is as
    // long as a header, so one constant and one buffer serve both.
    constexpr std::string_view signature("TRUEVISION-XFILE.\0", tgaHeaderSize);
    const int64_t next = stream().tell();
    // Serves twice: as the way to the last 18 bytes, and as the room for pixels behind a header of
    // 18 bytes. With 2000 bytes and next at 1500 it is 482.
    const int64_t available = stream().size() - next - int64_t(tgaHeaderSize);
    if (available <= 0)
        return false;

    std::array<uint8_t, tgaHeaderSize> bytes;
    stream().seek(next + available);
    stream().readExactly(bytes.data(), bytes.size());
    if (std::ranges::equal(bytes, signature))
        return false;

    stream().seek(next);
    stream().readExactly(bytes.data(), bytes.size());
    // startPicture reads the header again from here.
    stream().seek(next);
    const Header header{ByteCursor(bytes)};
    return header.isValid() && header.leastBytes() <= available;
}

} // namespace KXImageIO
