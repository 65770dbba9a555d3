/*
 * Reads Windows and OS/2 bitmaps of 1 to 32 bits a pixel. loadImageHeader takes in the headers, an
 * embedded profile, the masks and the palette, picks the loader that fits bit depth and
 * compression, and leaves the stream at the pixels before it creates the frame. loadImageData then
 * runs that loader, which hands rows to the writer from the top down. The loaders depend on the
 * fields that the header filled and on the stream's position, so the header has to come first.
 * Run-length data goes through a small decoder whose copies can resume at the start of a row.
 */
#include "BMPImageSource.h"

#include "ImageSourceFactory.h"
#include "WholeFile.h"

#include <bit>
#include <cmath>
#include <utility>

namespace KXImageIO {

namespace {

constexpr uint32_t fileHeaderSize = 14;
constexpr uint32_t coreHeaderSize = 12; // OS/2 1.x
constexpr uint32_t os2HeaderSize = 64; // OS/2 2.x; it may be cut after any field

// Run-length data of 4 or 8 bits a pixel. What it skips has index 0.
class RunLengthDecoder {
public:
    RunLengthDecoder(std::span<const uint8_t> data, int bits)
        : m_data(data)
        , m_bits(bits)
    {
    }

    // Gives one row for each call, with one index a byte whatever m_bits is. The read position and
    // pending skips stay in the members between calls, so rows have to be asked for in the order
    // they are stored.
    void decode(std::span<uint8_t> row)
    {
        // Pixels that no run reaches keep this 0, as do whole rows that are skipped or come after
        // the end of the bitmap.
        std::ranges::fill(row, 0);
        if (m_rowsToSkip > 0) {
            --m_rowsToSkip;
            return;
        }
        size_t x = std::exchange(m_firstColumn, 0);
        while (!m_ended) {
            uint8_t count = m_data.takeByte();
            // A count above 0 repeats the next byte. After a count of 0 the next byte is a code: 0
            // to 2 move on, and 3 to 255 tell how many literal pixels follow.
            if (count > 0)
                x = fill(row, x, count, m_data.takeByte());
            else if (uint8_t code = m_data.takeByte(); code > 2)
                x = copy(row, x, code);
            else if (!moveOn(code, x))
                return;
        }
    }

private:
    enum Code { EndOfLine = 0, EndOfBitmap = 1, Delta = 2 };

    // False at the end of the row.
    bool moveOn(uint8_t code, size_t &x)
    {
        if (code == EndOfLine)
            return false;
        if (code == EndOfBitmap) {
            m_ended = true;
            return false;
        }
        // With x = 10, the bytes 5 and 3 end this row, leave the next two blank (m_rowsToSkip = 2)
        // and start the third at column 15. With 0 rows, decoding goes on in the same row at
        // column 15.
        x += m_data.takeByte();
        int rows = m_data.takeByte();
        if (rows == 0)
            return true;
        m_rowsToSkip = rows - 1;
        m_firstColumn = x;
        return false;
    }

    size_t fill(std::span<uint8_t> row, size_t x, size_t count, uint8_t value) const
    {
        // A run may reach past the right edge. The surplus is dropped here, but the returned
        // column still counts it, so later runs of this row are cut as well.
        for (size_t i = 0; i < count && x + i < row.size(); ++i)
            row[x + i] = m_bits == 8 ? value : nibble(value, i);
        return x + count;
    }

    size_t copy(std::span<uint8_t> row, size_t x, size_t count)
    {
        // Five pixels of 4 bits take 3 bytes, and a padding byte follows because literal runs fill
        // an even number of bytes. The padding may be absent where the data ends, hence the look
        // at left().
        size_t bytes = m_bits == 8 ? count : (count + 1) / 2;
        auto values = m_data.take(bytes);
        if (bytes % 2 != 0 && m_data.left() > 0)
            m_data.takeByte();
        for (size_t i = 0; i < count && x + i < row.size(); ++i)
            row[x + i] = m_bits == 8 ? values[i] : nibble(values[i / 2], i);
        return x + count;
    }

    // Even pixels of a run take the high half of the byte, odd ones the low half: a fill of 3
    // pixels with 0x5A gives 5, 10, 5.
    static uint8_t nibble(uint8_t value, size_t i) { return i % 2 == 0 ? value >> 4 : value & 15; }

    ByteCursor m_data;
    int m_bits;
    int m_rowsToSkip = 0;
    size_t m_firstColumn = 0;
    bool m_ended = false;
};

// One colour of a pixel that is cut by masks, scaled to 8 bits.
class MaskedChannel {
public:
    explicit MaskedChannel(uint32_t mask)
        : m_mask(mask)
        , m_shift(mask ? std::countr_zero(mask) : 0)
        , m_scale(mask ? 255.0F / float(mask >> m_shift) : 0)
    {
    }

    // The mask 0x03E0 gives a shift of 5 and a scale of 255/31, so a raw value of 31 becomes 255
    // and 16 becomes 132. A mask of 0 gives 0 for every pixel.
    uint8_t operator()(uint32_t pixel) const
    {
        return uint8_t(float((pixel & m_mask) >> m_shift) * m_scale + 0.5F);
    }

private:
    uint32_t m_mask;
    int m_shift;
    float m_scale;
};

int dotsPerInch(uint32_t dotsPerMetre)
{
    // 2835 dots a metre give 72, 3780 give 96. Zero and negative values fall back to 72.
    int dots = int(std::lround(int32_t(dotsPerMetre) * 0.0254));
    return dots > 0 ? dots : 72;
}

} // namespace

bool BMPImageSource::checkImageFormat(const Probe &probe)
{
    return probe.startsWith("BM") || probe.startsWith("BA");
}

void BMPImageSource::loadImageHeader()
{
    // An array of bitmaps has a header of its own, as long as a bitmap's; the first bitmap follows.
    constexpr uint16_t bitmap = 'B' | 'M' << 8;
    constexpr uint16_t bitmapArray = 'B' | 'A' << 8;
    std::array<uint8_t, fileHeaderSize> header;
    do
        stream().readExactly(header.data(), header.size());
    while (ByteCursor(header).takeInt16() == bitmapArray);
    if (ByteCursor(header).takeInt16() != bitmap)
        throw std::runtime_error("BMP invalid format");
    m_pixelOffset = ByteCursor(std::span(header).subspan(10)).takeInt32();

    readInfoHeader();
    readProfile();
    // This throws for unknown combinations before anything relies on m_bits. readPalette shifts by
    // it, and loadIndices divides by it.
    m_load = loader();
    readMasks();
    if (hasPalette())
        readPalette();
    // Only moves forward. An offset that points into the headers or palette, such as 0, is
    // ignored, and the pixels are taken to start right here.
    if (m_pixelOffset > stream().tell())
        stream().seek(m_pixelOffset);

    // Comes last because the format is put together from the profile, masks and palette read
    // above.
    createFrame({.fullSize = {m_width, m_height}, .format = layerFormat()});
    setUTI("com.microsoft.bmp");
}

void BMPImageSource::readInfoHeader()
{
    constexpr uint32_t largestHeader = 124;
    m_headerSize = stream().readInt32();
    if (m_headerSize < coreHeaderSize || m_headerSize > largestHeader)
        throw std::runtime_error("BMP invalid format");
    // Zeros stand in for the fields that a shorter header lacks. One of 16 bytes ends after the
    // bit depth, so it means no compression, 72 dots an inch and a full palette.
    std::array<uint8_t, largestHeader> header{};
    // The size counts its own 4 bytes, which are already read. The cursors handed on below
    // therefore start at the width.
    stream().readExactly(header.data(), m_headerSize - 4);
    if (m_headerSize == coreHeaderSize)
        readCoreHeader(ByteCursor(header));
    else
        readWindowsHeader(ByteCursor(header));
}

// Sizes are 16 bits wide and unsigned here. Row order, compression and resolution keep their
// defaults: bottom-up, none and 72.
void BMPImageSource::readCoreHeader(ByteCursor header)
{
    m_width = header.takeInt16();
    m_height = header.takeInt16();
    header.take(2); // planes
    m_bits = header.takeInt16();
}

void BMPImageSource::readWindowsHeader(ByteCursor header)
{
    m_width = int32_t(header.takeInt32());
    // A negative height marks rows stored from the top down. 64 bits are needed because the lowest
    // 32-bit value has no positive counterpart in 32 bits; it is clamped to INT32_MAX.
    const int64_t height = int32_t(header.takeInt32());
    m_order = height < 0 ? RowOrder::TopDown : RowOrder::BottomUp;
    m_height = int(std::min<int64_t>(std::abs(height), INT32_MAX));
    header.take(2); // planes
    m_bits = header.takeInt16();
    m_compression = header.takeInt32();
    header.take(4); // size of the pixel data
    m_horizontalResolution = dotsPerInch(header.takeInt32());
    m_verticalResolution = dotsPerInch(header.takeInt32());
    m_colorsUsed = header.takeInt32();
}

// The longest header may tell where a profile stands, counted from its own start.
void BMPImageSource::readProfile()
{
    constexpr uint32_t kindOffset = 56;
    constexpr uint32_t placeOffset = 112;
    constexpr uint32_t embedded = 'M' << 24 | 'B' << 16 | 'E' << 8 | 'D';
    if (m_headerSize < placeOffset + 8)
        return;
    const int64_t headerEnd = stream().tell();
    const int64_t header = headerEnd - m_headerSize;
    stream().seek(header + kindOffset);
    const uint32_t kind = stream().readInt32();
    stream().seek(header + placeOffset);
    // Sums are made in 64 bits, so that two large 32-bit values can't wrap around and pass the
    // check against the stream's size.
    const int64_t start = header + stream().readInt32();
    const int64_t length = stream().readInt32();
    if (kind == embedded && length > 0 && start + length <= stream().size()) {
        m_profile = std::make_shared<ICCProfile>(size_t(length));
        stream().seek(start);
        stream().readExactly(m_profile->data(), m_profile->size());
    }
    // The profile may stand anywhere in the file. The masks and the palette are looked for from
    // the end of the header, so the position is put back.
    stream().seek(headerEnd);
}

// The masks follow the first 40 bytes of the header, which longer headers count as their own.
void BMPImageSource::readMasks()
{
    constexpr uint32_t shortHeaderSize = 40;
    constexpr uint32_t headerWithAlphaSize = 56;
    if (m_compression != BitFields && m_compression != AlphaBitFields) {
        // Without masks, 16 bits hold five for each colour, red highest, and the top bit is
        // ignored.
        if (m_bits == 16)
            m_masks = {0x7C00, 0x03E0, 0x001F, 0};
        return;
    }
    const int64_t headerEnd = stream().tell();
    const bool hasAlpha = m_compression == AlphaBitFields || m_headerSize >= headerWithAlphaSize;
    stream().seek(headerEnd - m_headerSize + shortHeaderSize);
    for (size_t i = 0; i < (hasAlpha ? 4 : 3); ++i)
        m_masks[i] = stream().readInt32();
    // With a header of 40 bytes at offset 14, three masks end at 66, beyond the header's end at
    // 54, and the palette or pixels follow there. With 124 bytes the masks lie inside, and the
    // position returns to 138.
    stream().seek(std::max(headerEnd, stream().tell()));
}

void BMPImageSource::readPalette()
{
    // The gap before the pixels shows how much room the palette has. It may be zero or negative
    // when the offset is wrong; then the count is left as the header tells it.
    const int64_t available = m_pixelOffset - stream().tell();
    int64_t count = int64_t(1) << m_bits;
    if (m_colorsUsed > 0 && m_colorsUsed < count)
        count = m_colorsUsed;
    // OS/2 2.x has entries of either size.
    const bool shortEntries =
        m_headerSize == coreHeaderSize || (m_headerSize == os2HeaderSize && available / count == 3);
    // A header of 64 bytes with 8 bits a pixel and a gap of 768 bytes gives 768 / 256 = 3, so
    // entries are short. A gap of 1024 gives 4.
    const int entrySize = shortEntries ? 3 : 4;
    if (available >= entrySize)
        count = std::min(count, available / entrySize);

    m_palette = std::make_shared<Palette>(count);
    for (Color &color : *m_palette) {
        std::array<uint8_t, 4> entry;
        stream().readExactly(entry.data(), size_t(entrySize));
        // Entries are stored as blue, green, red. A fourth byte is read but not used.
        color = {entry[2], entry[1], entry[0]};
    }
}

LayerFormat BMPImageSource::layerFormat() const
{
    LayerFormat format;
    format.profile = m_profile;
    format.horizontalResolution = m_horizontalResolution;
    format.verticalResolution = m_verticalResolution;
    if (hasPalette()) {
        format.planes = 1;
        format.colorModel = ColorModel::Indexed;
        format.palette = m_palette;
        return format;
    }
    // Has to agree with the loaders: loadColors writes four planes for 32 bits, loadMaskedColors
    // when there is an alpha mask.
    format.alpha = m_compression == None ? m_bits == 32 : m_masks[3] != 0;
    format.planes = format.alpha ? 4 : 3;
    format.colorModel = ColorModel::RGB;
    return format;
}

void BMPImageSource::loadImageData()
{
    (this->*m_load)();
}

BMPImageSource::Loader BMPImageSource::loader() const
{
    struct Kind {
        int bits;
        uint32_t compression;
        Loader load;
    };
    static constexpr Kind kinds[] = {
        {1, None, &BMPImageSource::loadIndices},
        {2, None, &BMPImageSource::loadIndices},
        {4, None, &BMPImageSource::loadIndices},
        {8, None, &BMPImageSource::loadIndices},
        {4, RLE4, &BMPImageSource::loadRunLengths},
        {8, RLE8, &BMPImageSource::loadRunLengths},
        {24, None, &BMPImageSource::loadColors},
        {32, None, &BMPImageSource::loadColors},
        {16, None, &BMPImageSource::loadMaskedColors},
        {16, BitFields, &BMPImageSource::loadMaskedColors},
        {16, AlphaBitFields, &BMPImageSource::loadMaskedColors},
        {32, BitFields, &BMPImageSource::loadMaskedColors},
        {32, AlphaBitFields, &BMPImageSource::loadMaskedColors},
    };
    // Both values must match, so 4 bits with RLE8 is refused just as an unknown depth is.
    for (const Kind &kind : kinds) {
        if (kind.bits == m_bits && kind.compression == m_compression)
            return kind.load;
    }
    throw std::runtime_error("Unsupported compression");
}

// Rows are filled up to a multiple of four bytes.
size_t BMPImageSource::rowBytes() const
{
    // Five pixels of 24 bits are 120 bits: (120 + 31) / 32 * 4 = 16 bytes, of which the last is
    // padding.
    return (size_t(m_width) * size_t(m_bits) + 31) / 32 * 4;
}

bool BMPImageSource::usesAlpha(uint32_t mask)
{
    // Only rows of 32-bit pixels can be searched by hasAnyBit; for 16 bits the mask alone decides.
    // The stream must stand at the first pixel, where hasAnyBit leaves it again.
    return m_bits == 32 && mask != 0 ? hasAnyBit(mask, rowBytes(), m_height) : mask != 0;
}

// The leftmost pixel is in the highest bits.
void BMPImageSource::loadIndices()
{
    std::vector<uint8_t> indices(size_t(m_width), 0);
    const size_t pixelsPerByte = size_t(8 / m_bits);
    const int mask = (1 << m_bits) - 1;
    readRows(rowBytes(), m_height, m_order, [&](Row row) {
        for (size_t x = 0; x < indices.size(); ++x) {
            // With 2 bits a pixel, pixels 0 to 3 of a byte are shifted by 6, 4, 2 and 0.
            size_t shift = (pixelsPerByte - 1 - x % pixelsPerByte) * size_t(m_bits);
            indices[x] = uint8_t(row[x / pixelsPerByte] >> shift & mask);
        }
        writer().writeLine<uint8_t>(indices);
    });
}

void BMPImageSource::loadRunLengths()
{
    // The decoder and its copies only refer to these bytes, so the file has to live until
    // decodeRows returns.
    const WholeFile file(stream());
    decodeRows(RunLengthDecoder(file.bytes(), m_bits), size_t(m_width), m_height, m_order,
        [&](Row row) { writer().writeLine<uint8_t>(row); });
}

void BMPImageSource::loadColors()
{
    const size_t pixelBytes = size_t(m_bits / 8);
    // Has to be settled before the first row is written, since a single pixel with alpha anywhere
    // changes how all rows are treated.
    const bool fillsAlpha = m_bits == 32 && !usesAlpha(0xFF000000);
    readRows(rowBytes(), m_height, m_order, [&](Row row) {
        for (size_t i = 3; fillsAlpha && i < row.size(); i += 4)
            row[i] = 255;
        // Cuts off the padding at the end of the row.
        writer().writeLine<uint8_t>(row.first(size_t(m_width) * pixelBytes), PackedScanlineType::BGR);
    });
}

void BMPImageSource::loadMaskedColors()
{
    const size_t planes = m_masks[3] != 0 ? 4 : 3;
    const std::array<MaskedChannel, 4> channels{MaskedChannel(m_masks[0]), MaskedChannel(m_masks[1]),
        MaskedChannel(m_masks[2]), MaskedChannel(m_masks[3])};
    // When no pixel uses the alpha mask, planesRead is 3 while planes stays 4. The fourth byte
    // then keeps this 255 in every row, and the picture is opaque.
    std::vector<uint8_t> colors(size_t(m_width) * planes, 255);
    const size_t planesRead = usesAlpha(m_masks[3]) ? 4 : 3;
    readRows(rowBytes(), m_height, m_order, [&](Row row) {
        ByteCursor pixels(row);
        for (size_t i = 0; i < colors.size(); i += planes) {
            uint32_t pixel = m_bits == 16 ? pixels.takeInt16() : pixels.takeInt32();
            for (size_t plane = 0; plane < planesRead; ++plane)
                colors[i + plane] = channels[plane](pixel);
        }
        writer().writeLine<uint8_t>(colors);
    });
}

} // namespace KXImageIO
