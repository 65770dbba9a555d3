#include "JPEGImageSource.h"

#include "Handle.h"
#include "MetadataBlocks.h"
#include "claims.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <string>
#include <string_view>

#include <jerror.h>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

constexpr int exifMarker = JPEG_APP0 + 1; // XMP too
constexpr int profileMarker = JPEG_APP0 + 2;
constexpr int iptcMarker = JPEG_APP0 + 13;

constexpr size_t inputSize = 64 * 1024;
constexpr int batchRows = 64;
// A few bytes can ask for one more pass over a huge picture.
constexpr int mostScans = 500;

std::string_view text(const jpeg_marker_struct &marker)
{
    return {reinterpret_cast<const char *>(marker.data), marker.data_length};
}

std::span<const uint8_t> bytes(std::string_view text)
{
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

// What is too long for one marker goes on in the next of that name. A file may have several Exif blocks.
std::vector<std::string> blocksOf(const jpeg_marker_struct *marker, int kind, std::string_view name)
{
    std::vector<std::string> blocks;
    for (; marker; marker = marker->next) {
        const std::string_view data = text(*marker);
        if (marker->marker != kind || !data.starts_with(name))
            continue;
        const std::string_view part = data.substr(name.size());
        if (blocks.empty() || part.starts_with("II*\0"sv) || part.starts_with("MM\0*"sv))
            blocks.emplace_back();
        blocks.back() += part;
    }
    return blocks;
}

[[noreturn]] void throwError(j_common_ptr jpeg)
{
    char message[JMSG_LENGTH_MAX];
    jpeg->err->format_message(jpeg, message);
    throw EndOfData(message);
}

JPEGImageSource &reader(j_common_ptr jpeg)
{
    return *static_cast<JPEGImageSource *>(jpeg->client_data);
}

} // namespace

JPEGImageSource::JPEGImageSource()
{
    m_jpeg.err = jpeg_std_error(&m_errors);
    m_errors.error_exit = throwError;
    m_errors.output_message = [](j_common_ptr) {};
    m_errors.emit_message = [](j_common_ptr jpeg, int) {
        if (jpeg->err->msg_code == JWRN_HIT_MARKER)
            reader(jpeg).noteEarlyMarker();
    };
    jpeg_create_decompress(&m_jpeg);
    m_jpeg.client_data = this;
    m_jpeg.progress = &m_progress;
    m_progress.progress_monitor = [](j_common_ptr jpeg) { reader(jpeg).checkProgress(); };
}

JPEGImageSource::~JPEGImageSource()
{
    jpeg_destroy_decompress(&m_jpeg);
}

void JPEGImageSource::openStream()
{
    m_source.init_source = [](j_decompress_ptr) {};
    m_source.term_source = [](j_decompress_ptr) {};
    m_source.resync_to_restart = jpeg_resync_to_restart;
    m_source.fill_input_buffer = [](j_decompress_ptr jpeg) -> boolean {
        reader(j_common_ptr(jpeg)).fillInputBuffer();
        return TRUE;
    };
    m_source.skip_input_data = [](j_decompress_ptr jpeg, long count) {
        reader(j_common_ptr(jpeg)).skipInputData(count);
    };
    m_jpeg.src = &m_source;
    m_rowsWithData = std::numeric_limits<int>::max();
}

void JPEGImageSource::keepMarkers(unsigned longest)
{
    for (int marker : {exifMarker, profileMarker, iptcMarker, JPEG_COM})
        jpeg_save_markers(&m_jpeg, marker, longest);
}

// Behind the end of a file that was cut short comes an end marker, so that the codec hands over what it has.
void JPEGImageSource::fillInputBuffer()
{
    // No picture has so many: they are what a disk gives for data that it never got.
    constexpr size_t mostZeros = 64 << 20;
    m_input.resize(inputSize);
    m_input.resize(stream().read(m_input.data(), m_input.size()));
    const bool isZero = std::ranges::all_of(m_input, [](uint8_t byte) { return byte == 0; });
    m_zeros = isZero ? m_zeros + m_input.size() : 0;
    if (stream().tell() > largestMetadata)
        keepMarkers(0);
    if (m_input.empty() || m_zeros > mostZeros) {
        m_input = {0xFF, JPEG_EOI};
        endRows();
    }
    m_source.next_input_byte = m_input.data();
    m_source.bytes_in_buffer = m_input.size();
}

// Behind a marker amid the pixels the codec invents them, up to the next restart if there is one.
void JPEGImageSource::noteEarlyMarker()
{
    constexpr int firstRealMarker = 0xC0;
    const int marker = m_jpeg.unread_marker;
    const bool isPassedOver = marker < firstRealMarker || (marker >= JPEG_RST0 && marker < JPEG_RST0 + 8);
    if (m_jpeg.restart_interval == 0 || !isPassedOver)
        endRows();
}

void JPEGImageSource::endRows()
{
    const int decodedRows = int(m_jpeg.input_iMCU_row) + 1;
    m_rowsWithData =
        std::min(m_rowsWithData, decodedRows * m_jpeg.max_v_samp_factor * m_jpeg.min_DCT_scaled_size);
}

void JPEGImageSource::skipInputData(long count)
{
    const size_t buffered = std::min(size_t(std::max(count, 0L)), m_source.bytes_in_buffer);
    m_source.next_input_byte += buffered;
    m_source.bytes_in_buffer -= buffered;
    if (count > long(buffered))
        stream().seek(stream().tell() + count - long(buffered));
}

void JPEGImageSource::checkProgress()
{
    checkAborting();
    if (m_jpeg.input_scan_number > mostScans)
        throw EndOfData("The file has too many passes");
    // Another pass takes far less time than the picture.
    constexpr int pixelsForAByte = 8;
    const uint64_t pixels = uint64_t(m_jpeg.image_width) * m_jpeg.image_height;
    if (m_jpeg.input_scan_number > 1)
        checkMemory(pixels * uint64_t(m_jpeg.input_scan_number) / pixelsForAByte);
}

void JPEGImageSource::loadImageHeader()
{
    openStream();
    keepMarkers(0xFFFF);
    jpeg_read_header(&m_jpeg, TRUE);

    const KXSize fullSize{int(m_jpeg.image_width), int(m_jpeg.image_height)};
    const uint64_t samples = uint64_t(fullSize.area()) * uint64_t(m_jpeg.num_components);
    if (jpeg_has_multiple_scans(&m_jpeg))
        holdMemory(samples * sizeof(JCOEF));
    // Nothing tells where the data of these end.
    if (m_jpeg.arith_code)
        checkPixels(stream(), m_jpeg.image_width, m_jpeg.image_height);
    else if (m_jpeg.restart_interval > 0)
        checkMemory(samples);
    chooseScale();
    chooseColors();
    jpeg_calc_output_dimensions(&m_jpeg);

    readMarkers();
    if (!flags().scaled)
        noteCompression();
    createFrame({
        .fullSize = fullSize,
        .imageSize = {int(m_jpeg.output_width), int(m_jpeg.output_height)},
        .format = layerFormat(),
    });
    setUTI("public.jpeg");
}

// The codec is fast at a half, a quarter and an eighth; the writer does the rest of a reduction.
void JPEGImageSource::chooseScale()
{
    const KXSize fullSize{int(m_jpeg.image_width), int(m_jpeg.image_height)};
    const KXSize wanted = flags().getScaledSize(fullSize);
    m_jpeg.scale_num = 1;
    m_jpeg.scale_denom = 1;
    while (m_jpeg.scale_denom < 8 && wanted.width * int(m_jpeg.scale_denom) * 2 <= fullSize.width
        && wanted.height * int(m_jpeg.scale_denom) * 2 <= fullSize.height)
        m_jpeg.scale_denom *= 2;
}

void JPEGImageSource::chooseColors()
{
    m_jpeg.dct_method = JDCT_ISLOW;
    switch (m_jpeg.jpeg_color_space) {
    case JCS_GRAYSCALE:
        m_jpeg.out_color_space = JCS_GRAYSCALE;
        break;
    case JCS_CMYK:
    case JCS_YCCK:
        m_jpeg.out_color_space = JCS_CMYK;
        break;
    default:
        m_jpeg.out_color_space = JCS_RGB;
    }
}

LayerFormat JPEGImageSource::layerFormat() const
{
    LayerFormat format;
    format.planes = m_jpeg.out_color_components;
    format.colorModel = m_jpeg.out_color_space == JCS_GRAYSCALE ? ColorModel::Grey
        : m_jpeg.out_color_space == JCS_CMYK                    ? ColorModel::CMYK
                                                                : ColorModel::RGB;
    format.profile = readICCProfile();
    // Unit 1 is dots an inch, 2 dots a centimetre.
    if (m_jpeg.density_unit == 1 || m_jpeg.density_unit == 2) {
        const double unit = m_jpeg.density_unit == 2 ? 2.54 : 1;
        format.horizontalResolution = int(std::lround(m_jpeg.X_density * unit));
        format.verticalResolution = int(std::lround(m_jpeg.Y_density * unit));
    }
    return format;
}

void JPEGImageSource::readMarkers()
{
    constexpr auto resourcesName = "Photoshop 3.0\0"sv;
    constexpr auto xmpNamespace = "http://ns.adobe.com/xap/1.0/\0"sv;
    constexpr auto extensionNamespace = "http://ns.adobe.com/xmp/extension/\0"sv;
    // Behind it follow a sum, the length of all parts, and where this one belongs.
    constexpr size_t extensionHeader = extensionNamespace.size() + 32 + 4 + 4;
    std::string extension;
    // Where Exif stands in two places, its own marker counts.
    for (const std::string &resources : blocksOf(m_jpeg.marker_list, iptcMarker, resourcesName))
        metadata().readIPTCProfile(bytes(resources));
    for (const std::string &exif : blocksOf(m_jpeg.marker_list, exifMarker, "Exif\0\0"sv))
        metadata().readExifProfile(bytes(exif));
    for (const jpeg_marker_struct *marker = m_jpeg.marker_list; marker; marker = marker->next) {
        const std::string_view data = text(*marker);
        if (marker->marker == exifMarker && data.starts_with(xmpNamespace))
            metadata().readXMPPacket(bytes(data.substr(xmpNamespace.size())));
        else if (marker->marker == exifMarker && data.starts_with(extensionNamespace))
            extension += data.substr(std::min(extensionHeader, data.size()));
        else if (marker->marker == exifMarker && data.starts_with("FLIR\0"sv))
            metadata().addTag(Metadata::ImageIO, Tag::buildTag16(Metadata::Temperatures, 1));
        else if (marker->marker == exifMarker && data.starts_with('<')) // XMP without its name
            metadata().readXMPPacket(bytes(data));
        else if (marker->marker == iptcMarker && !data.starts_with(resourcesName)) // IPTC alone
            metadata().readIPTCProfile(bytes(data));
        else if (marker->marker == JPEG_COM)
            metadata().addTag(Metadata::Image, Tag::buildTagComment(data));
    }
    BlockRecorder::record(&MetadataBlocks::xmpExtension, bytes(extension));
}

// For whoever saves it again. Cameras have tables of their own, so the usual ones are sought that lose as
// little.
void JPEGImageSource::noteCompression()
{
    jpeg_compress_struct usual{};
    usual.err = &m_errors;
    jpeg_create_compress(&usual);
    const Handle<jpeg_compress_struct, jpeg_destroy_compress> owner(&usual);
    usual.input_components = 3;
    usual.in_color_space = JCS_RGB;
    jpeg_set_defaults(&usual);
    const auto loses = [this](JQUANT_TBL *const *tables) {
        int sum = 0;
        for (int i = 0; i < std::min(m_jpeg.num_components, 2); ++i) {
            if (m_jpeg.quant_tbl_ptrs[i])
                sum = std::accumulate(tables[i]->quantval, tables[i]->quantval + DCTSIZE2, sum);
        }
        return sum;
    };
    int quality = 0;
    do
        jpeg_set_quality(&usual, ++quality, TRUE);
    while (quality < 100 && loses(usual.quant_tbl_ptrs) > loses(m_jpeg.quant_tbl_ptrs));
    metadata().addTag(Metadata::ImageIO, Tag::buildTag16(Metadata::Quality, uint16_t(quality)));

    const jpeg_component_info *parts = m_jpeg.comp_info;
    if (m_jpeg.num_components == 3) {
        metadata().addTag(Metadata::ImageIO,
            Tag::buildTag16(Metadata::ColorBlock,
                uint16_t(parts[0].h_samp_factor / parts[1].h_samp_factor * 10
                    + parts[0].v_samp_factor / parts[1].v_samp_factor)));
    }
}

// A profile may be spread over several markers: twelve bytes of name, the part's number from 1, the count of
// parts, the part. Parts may come in any order.
std::shared_ptr<const ICCProfile> JPEGImageSource::readICCProfile() const
{
    constexpr auto name = "ICC_PROFILE\0"sv;
    constexpr size_t headerSize = name.size() + 2;
    std::map<int, std::string_view> parts;
    int count = 0;
    for (const jpeg_marker_struct *marker = m_jpeg.marker_list; marker; marker = marker->next) {
        const std::string_view data = text(*marker);
        if (marker->marker != profileMarker || data.size() < headerSize || !data.starts_with(name))
            continue;
        const int number = uint8_t(data[name.size()]);
        const int total = uint8_t(data[name.size() + 1]);
        if (count != 0 && total != count)
            return {};
        count = total;
        if (number < 1 || number > count || !parts.emplace(number, data.substr(headerSize)).second)
            return {};
    }
    if (count == 0 || int(parts.size()) != count)
        return {};
    auto profile = std::make_shared<ICCProfile>();
    for (const auto &[number, part] : parts)
        profile->insert(profile->end(), part.begin(), part.end());
    return profile->empty() ? nullptr : profile;
}

void JPEGImageSource::loadImageData()
{
    jpeg_start_decompress(&m_jpeg);
    const int height = int(m_jpeg.output_height);
    const size_t rowBytes = size_t(m_jpeg.output_width) * size_t(m_jpeg.output_components);
    std::vector<uint8_t> batch(rowBytes * batchRows);
    while (int(m_jpeg.output_scanline) < height) {
        const int count = std::min(batchRows, height - int(m_jpeg.output_scanline));
        const int useful = readRows(batch, rowBytes, count);
        writer().writeLines(batch.data(), rowBytes, useful);
        if (useful < count)
            throw EndOfData();
    }
}

// Answers how many of them the file had data for.
int JPEGImageSource::readRows(std::vector<uint8_t> &batch, size_t rowBytes, int count)
{
    const int first = int(m_jpeg.output_scanline);
    JSAMPROW rows[batchRows];
    for (int i = 0; i < count; ++i)
        rows[i] = batch.data() + size_t(i) * rowBytes;
    for (int done = 0; done < count;)
        done += int(jpeg_read_scanlines(&m_jpeg, rows + done, JDIMENSION(count - done)));
    // Adobe's programs store the paper that is left, not the ink.
    if (m_jpeg.out_color_space == JCS_CMYK && m_jpeg.saw_Adobe_marker)
        std::transform(
            batch.begin(), batch.end(), batch.begin(), [](uint8_t ink) { return uint8_t(255 - ink); });
    // In a picture of several passes every row has some.
    return jpeg_has_multiple_scans(&m_jpeg) ? count : std::clamp(m_rowsWithData - first, 0, count);
}

} // namespace KXImageIO
