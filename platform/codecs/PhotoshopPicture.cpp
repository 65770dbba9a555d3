#include "PhotoshopPicture.h"

#include "LabToRGBConverter.h"
#include "Samples.h"
#include "unpackBits.h"

#include <algorithm>
#include <bit>

using namespace KXImageIO;

namespace {

enum Mode { Bitmap = 0, Grey = 1, Indexed = 2, RGB = 3, CMYK = 4, Duotone = 8, Lab = 9 };
enum Compression { Raw = 0, PackBits = 1 };
enum Resource { Resolution = 1005, IPTC = 1028, Profile = 1039, ClearIndex = 1047, Exif = 1058, XMP = 1060 };

// Two bytes of a run stand for up to 128.
constexpr uint64_t LargestExpansion = 64;

std::runtime_error damaged()
{
    return std::runtime_error("Damaged Photoshop document");
}

} // namespace

bool PhotoshopPicture::check(std::string_view header)
{
    return header.starts_with("8BPS");
}

// Its length stands before it.
static std::span<const uint8_t> takeBlock(ByteCursor &data, int lengthBytes)
{
    return data.take(data.takeBigEndian(lengthBytes));
}

PhotoshopPicture::PhotoshopPicture(IOStream &stream)
    : m_file(stream)
{
    ByteCursor file(m_file.bytes());
    readHeader(file);
    m_format = colorFormat();
    readPalette(takeBlock(file, 4));
    readResources(ByteCursor(takeBlock(file, 4)));
    readLayers(ByteCursor(takeBlock(file, m_large ? 8 : 4)));
    m_pixels = file.take(file.left());

    m_format.alpha = m_transparent && m_channels > m_format.planes;
    m_format.planes += m_format.alpha;
    if (m_channels < m_format.planes || m_size.isEmpty())
        throw damaged();
}

void PhotoshopPicture::readHeader(ByteCursor &file)
{
    file.take(4);
    m_large = file.takeBigEndian(2) == 2;
    file.take(6);
    m_channels = int(file.takeBigEndian(2));
    m_size.height = int(file.takeBigEndian(4));
    m_size.width = int(file.takeBigEndian(4));
    m_depth = int(file.takeBigEndian(2));
    m_mode = int(file.takeBigEndian(2));
}

LayerFormat PhotoshopPicture::colorFormat() const
{
    LayerFormat format;
    switch (m_mode) {
    case Bitmap:
    case Grey:
    case Duotone: // its inks are known to Photoshop alone
        format.planes = 1;
        format.colorModel = ColorModel::Grey;
        break;
    case Indexed:
        format.planes = 1;
        format.colorModel = ColorModel::Indexed;
        break;
    case RGB:
        format.planes = 3;
        format.colorModel = ColorModel::RGB;
        break;
    case CMYK:
        format.planes = 4;
        format.colorModel = ColorModel::CMYK;
        break;
    case Lab:
        if (m_depth != 8 && m_depth != 16)
            throw damaged();
        format.planes = 3;
        format.colorModel = ColorModel::Lab;
        // In daylight of 5000 kelvin.
        format.converter = std::make_shared<LabToRGBConverter>(0.3457f, 0.3585f, BitmapType::UInt8);
        break;
    default:
        throw std::runtime_error("A Photoshop document of unknown colours");
    }
    switch (m_depth) {
    case 1:
    case 8:
        format.type = BitmapType::UInt8;
        break;
    case 16:
        format.type = BitmapType::UInt16;
        break;
    case 32:
        format.type = BitmapType::Float;
        break;
    default:
        throw damaged();
    }
    return format;
}

// 256 reds, then as many greens and blues.
void PhotoshopPicture::readPalette(Bytes colors)
{
    if (m_mode != Indexed)
        return;
    if (colors.size() < 768)
        throw damaged();
    auto palette = std::make_shared<Palette>(256);
    for (int i = 0; i < 256; ++i)
        (*palette)[i] = {colors[i], colors[256 + i], colors[512 + i]};
    m_format.palette = palette;
}

void PhotoshopPicture::clearColor(size_t index)
{
    if (!m_format.palette || index >= m_format.palette->size())
        return;
    auto palette = std::make_shared<Palette>(*m_format.palette);
    (*palette)[index].alpha = 0;
    m_format.palette = palette;
}

void PhotoshopPicture::readResources(ByteCursor resources)
{
    while (resources.left() >= 12) {
        resources.take(4);
        const uint64_t kind = resources.takeBigEndian(2);
        const uint8_t nameLength = resources.takeByte();
        resources.take(nameLength | 1); // the name and its length fill an even number of bytes
        const Bytes data = takeBlock(resources, 4);
        resources.take(std::min(data.size() & 1, resources.left()));

        if (kind == IPTC)
            m_blocks.iptc.assign(data.begin(), data.end());
        else if (kind == Exif)
            m_blocks.exif.assign(data.begin(), data.end());
        else if (kind == XMP)
            m_blocks.xmp.assign(data.begin(), data.end());
        else if (kind == Profile)
            m_format.profile = std::make_shared<ICCProfile>(data.begin(), data.end());
        else if (kind == ClearIndex && data.size() >= 2)
            clearColor(ByteCursor(data).takeBigEndian(2));
        else if (kind == Resolution && data.size() >= 16) {
            // Whole dots an inch, each followed by a fraction and units for show.
            m_format.horizontalResolution = int(ByteCursor(data).takeBigEndian(2));
            m_format.verticalResolution = int(ByteCursor(data.subspan(8)).takeBigEndian(2));
        }
    }
}

// A negative number of layers tells that the flat picture has an alpha channel. Documents with deep samples
// keep their layers in a block of their own behind the others, and may tell it by an empty one.
void PhotoshopPicture::readLayers(ByteCursor layers)
{
    if (layers.left() == 0)
        return;
    const Bytes info = takeBlock(layers, m_large ? 8 : 4);
    if (info.size() >= 2)
        m_transparent = info[0] & 0x80;
    if (layers.left() < 4)
        return;
    takeBlock(layers, 4); // the mask
    while (layers.left() >= 12) {
        layers.take(4);
        const Bytes name = layers.take(4);
        const std::string_view key(reinterpret_cast<const char *>(name.data()), 4);
        const bool isLayers = key == "Lr16" || key == "Lr32";
        const bool isClear = key == "Mt16" || key == "Mt32" || key == "Mtrn";
        const bool isLong = isLayers || isClear || key == "LMsk";
        const uint64_t length = layers.takeBigEndian(m_large && isLong ? 8 : 4);
        const Bytes data = layers.take(std::min<uint64_t>((length + 3) & ~3ull, layers.left()));
        m_transparent |= isClear || (isLayers && !data.empty() && (data[0] & 0x80));
    }
}

namespace {

// The rows of all channels, one channel after the other.
class Rows {
public:
    Rows(ByteCursor file, size_t rowBytes, size_t rows, int lengthBytes)
        : m_isPacked(isPacked(file.takeBigEndian(2)))
        , m_lengthBytes(lengthBytes)
        , m_lengths(file.take(m_isPacked ? rows * size_t(lengthBytes) : 0))
        , m_data(file)
        , m_row(rowBytes)
    {
    }

    bool atEnd() const { return m_data.left() == 0; }

    std::span<const uint8_t> next()
    {
        std::ranges::fill(m_row, 0);
        const size_t length = m_isPacked ? m_lengths.takeBigEndian(m_lengthBytes) : m_row.size();
        const auto data = m_data.take(std::min(length, m_data.left()));
        if (m_isPacked)
            unpackBits(data, m_row);
        else
            std::ranges::copy(data, m_row.begin());
        return m_row;
    }

private:
    static bool isPacked(uint64_t compression)
    {
        if (compression != Raw && compression != PackBits)
            throw std::runtime_error("A Photoshop document of unknown compression");
        return compression == PackBits;
    }

    bool m_isPacked;
    int m_lengthBytes;
    ByteCursor m_lengths;
    ByteCursor m_data;
    std::vector<uint8_t> m_row;
};

// Samples stand with their highest byte first.
template <typename T> T sampleAt(const uint8_t *bytes);
template <> uint8_t sampleAt(const uint8_t *bytes)
{
    return *bytes;
}
template <> uint16_t sampleAt(const uint8_t *bytes)
{
    return bytes[0] << 8 | bytes[1];
}
template <> float sampleAt(const uint8_t *bytes)
{
    return std::bit_cast<float>(uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
}

// A set bit is black.
void expandBits(std::span<const uint8_t> bits, std::span<uint8_t> row)
{
    for (size_t x = 0; x < row.size(); ++x)
        row[x] = bits[x / 8] << (x % 8) & 0x80 ? 0 : 255;
}

// No colour is the middle of 65536 here, and 128 of 255 for the converter.
void centerLab(std::span<uint16_t> pixels, int planes)
{
    for (size_t i = 0; i < pixels.size(); i += planes) {
        for (uint16_t &sample : pixels.subspan(i + 1, 2))
            sample = uint16_t(std::min(sample * 257 / 256, 65535));
    }
}

// Photoshop lays transparent pictures on white, others leave their colours as they are. Then some are darker
// than white lets them be that shines through.
template <typename T> bool isOnWhite(std::span<const T> pixels, int planes, bool isLab)
{
    constexpr double rounding = 3.0 / 255;
    const int colors = isLab ? 1 : planes - 1;
    for (size_t i = 0; i < pixels.size(); i += planes) {
        const double darkest = (1 - rounding) * fullSample<T> - pixels[i + planes - 1];
        if (std::ranges::any_of(pixels.subspan(i, colors), [&](T color) { return color < darkest; }))
            return false;
    }
    return true;
}

template <typename T> void removeWhite(std::span<T> pixels, int planes, bool isLab)
{
    for (size_t i = 0; i < pixels.size(); i += planes) {
        const double alpha = double(pixels[i + planes - 1]) / fullSample<T>;
        for (int plane = 0; alpha > 0 && plane < planes - 1; ++plane) {
            const double white = fullSample<T> * (isLab && plane > 0 ? 128.0 / 255 : 1);
            const double color = (pixels[i + plane] - (1 - alpha) * white) / alpha;
            pixels[i + plane] =
                T(std::clamp<double>(color, 0, fullSample<T>) + (std::is_integral_v<T> ? 0.5 : 0));
        }
    }
}

template <typename T>
std::vector<uint8_t> interleave(
    Rows &rows, KXSize size, const LayerFormat &format, int depth, const std::stop_token &stop)
{
    std::vector<uint8_t> bytes(size.area() * format.planes * sizeof(T));
    const std::span pixels(reinterpret_cast<T *>(bytes.data()), bytes.size() / sizeof(T));
    std::vector<uint8_t> expanded(depth == 1 ? size.width : 0);
    for (int plane = 0; plane < format.planes; ++plane) {
        T *sample = pixels.data() + plane;
        for (int y = 0; y < size.height && !rows.atEnd() && !stop.stop_requested(); ++y) {
            std::span<const uint8_t> row = rows.next();
            if (depth == 1) {
                expandBits(row, expanded);
                row = expanded;
            }
            for (int x = 0; x < size.width; ++x, sample += format.planes)
                *sample = sampleAt<T>(row.data() + x * sizeof(T));
        }
    }
    const bool isLab = format.colorModel == ColorModel::Lab;
    if constexpr (std::is_same_v<T, uint16_t>) {
        if (isLab)
            centerLab(pixels, format.planes);
    }
    if (format.alpha && isOnWhite<T>(pixels, format.planes, isLab))
        removeWhite(pixels, format.planes, isLab);
    // Inks are stored as the light that they leave.
    if (format.colorModel == ColorModel::CMYK)
        invertColors(pixels.data(), size_t(size.area()), format.planes, 4);
    return bytes;
}

} // namespace

SystemImageSource::Picture PhotoshopPicture::picture(int, const ImageLoadFlags &, const std::stop_token &stop)
{
    const size_t rowBytes = (uint64_t(m_size.width) * m_depth + 7) / 8;
    if (uint64_t(m_size.height) * rowBytes > m_pixels.size() * LargestExpansion)
        throw damaged();
    const uint64_t bytes = uint64_t(m_size.area()) * m_format.planes * std::max(1, m_depth / 8);
    m_file.stream().checkMemory(bytes);
    holdMemory(bytes, stop);
    Rows rows(ByteCursor(m_pixels), rowBytes, size_t(m_size.height) * m_channels, m_large ? 4 : 2);

    Picture picture{.fullSize = m_size, .size = m_size, .format = m_format};
    if (m_format.type == BitmapType::UInt8)
        picture.pixels = interleave<uint8_t>(rows, m_size, m_format, m_depth, stop);
    else if (m_format.type == BitmapType::UInt16)
        picture.pixels = interleave<uint16_t>(rows, m_size, m_format, m_depth, stop);
    else
        picture.pixels = interleave<float>(rows, m_size, m_format, m_depth, stop);
    return picture;
}
