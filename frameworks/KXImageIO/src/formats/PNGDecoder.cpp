#include "PNGDecoder.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <span>
#include <utility>

namespace KXImageIO {

namespace {

// The library doesn't know it yet.
constexpr png_byte codedColorsChunk[] = "cICP";

[[noreturn]] void throwError(png_structp, png_const_charp message)
{
    throw EndOfData(message);
}

void readBytes(png_structp png, png_bytep destination, size_t count)
{
    static_cast<IOStream *>(png_get_io_ptr(png))->readExactly(destination, count);
}

} // namespace

PNGDecoder::PNGDecoder(IOStream &stream, Alpha alpha)
{
    m_handle.png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr, throwError, [](png_structp, png_const_charp) {});
    if (!m_handle.png || !(m_handle.info = png_create_info_struct(m_handle.png)))
        throw std::bad_alloc();
    png_set_read_fn(m_handle.png, &stream, readBytes);
    // Damaged pixels are shown as far as they go.
    png_set_benign_errors(m_handle.png, 1);
    png_set_crc_action(m_handle.png, PNG_CRC_QUIET_USE, PNG_CRC_DEFAULT);
    // Metadata are read elsewhere.
    constexpr png_byte skipped[] = "eXIf\0iTXt\0tEXt\0zTXt";
    png_set_keep_unknown_chunks(m_handle.png, PNG_HANDLE_CHUNK_NEVER, skipped, sizeof skipped / 5);

    png_set_keep_unknown_chunks(m_handle.png, PNG_HANDLE_CHUNK_ALWAYS, codedColorsChunk, 1);

    png_read_info(m_handle.png, m_handle.info);
    m_profile = readProfile();
    chooseSamples(alpha);
    chooseGamma();
    m_passes = png_set_interlace_handling(m_handle.png);
    png_read_update_info(m_handle.png, m_handle.info);
}

void PNGDecoder::chooseSamples(Alpha alpha)
{
    // A palette becomes RGB, a transparent colour alpha, and few bits become eight.
    png_set_expand(m_handle.png);
    png_set_scale_16(m_handle.png);
    if (alpha == Alpha::Always)
        png_set_add_alpha(m_handle.png, 0xFF, PNG_FILLER_AFTER);
}

void PNGDecoder::chooseGamma()
{
    constexpr double screenGamma = 2.2;
    double fileGamma;
    // A colour space says more than a gamma.
    if (!m_profile && !codedColors() && !png_get_valid(m_handle.png, m_handle.info, PNG_INFO_sRGB)
        && png_get_gAMA(m_handle.png, m_handle.info, &fileGamma))
        png_set_gamma(m_handle.png, screenGamma, fileGamma);
}

KXSize PNGDecoder::size() const
{
    return {int(png_get_image_width(m_handle.png, m_handle.info)),
        int(png_get_image_height(m_handle.png, m_handle.info))};
}

size_t PNGDecoder::rowBytes() const
{
    return png_get_rowbytes(m_handle.png, m_handle.info);
}

LayerFormat PNGDecoder::format() const
{
    const int type = png_get_color_type(m_handle.png, m_handle.info);
    LayerFormat format;
    format.planes = png_get_channels(m_handle.png, m_handle.info);
    format.alpha = type & PNG_COLOR_MASK_ALPHA;
    format.colorModel = type & PNG_COLOR_MASK_COLOR ? ColorModel::RGB : ColorModel::Grey;
    format.profile = m_profile;

    png_uint_32 horizontal, vertical;
    int unit;
    if (png_get_pHYs(m_handle.png, m_handle.info, &horizontal, &vertical, &unit)
        && unit == PNG_RESOLUTION_METER) {
        constexpr double inch = 0.0254;
        format.horizontalResolution = int(std::lround(horizontal * inch));
        format.verticalResolution = int(std::lround(vertical * inch));
    }
    return format;
}

std::optional<CodedColors> PNGDecoder::codedColors() const
{
    png_unknown_chunkp chunks = nullptr;
    const int count = png_get_unknown_chunks(m_handle.png, m_handle.info, &chunks);
    for (const png_unknown_chunk &chunk : std::span(chunks, size_t(count))) {
        if (std::ranges::equal(chunk.name, codedColorsChunk) && chunk.size >= 2)
            return CodedColors{chunk.data[0], chunk.data[1]};
    }
    return {};
}

// Of a picture whose primaries are told, but not those of ordinary screens.
std::shared_ptr<const ICCProfile> PNGDecoder::measuredProfile() const
{
    const auto [png, info] = std::pair(m_handle.png, m_handle.info);
    MeasuredColors colors;
    const bool isTold = !png_get_valid(png, info, PNG_INFO_sRGB) && png_get_gAMA(png, info, &colors.gamma)
        && png_get_cHRM(png, info, &colors.white.x, &colors.white.y, &colors.red.x, &colors.red.y,
            &colors.green.x, &colors.green.y, &colors.blue.x, &colors.blue.y);
    const bool hasColors = png_get_color_type(png, info) & PNG_COLOR_MASK_COLOR;
    return isTold && hasColors ? colors.profileUnlessSRGB() : nullptr;
}

// Numbers count before a profile, and that before measures.
std::shared_ptr<const ICCProfile> PNGDecoder::readProfile() const
{
    if (const auto colors = codedColors())
        return colors->profileUnlessSRGB();
    png_charp name;
    int compression;
    png_bytep data;
    png_uint_32 length;
    if (!png_get_iCCP(m_handle.png, m_handle.info, &name, &compression, &data, &length))
        return measuredProfile();
    return std::make_shared<ICCProfile>(data, data + length);
}

void PNGDecoder::readRow(uint8_t *row)
{
    if (m_passes > 1)
        png_read_row(m_handle.png, nullptr, row);
    else
        png_read_row(m_handle.png, row, nullptr);
}

} // namespace KXImageIO
