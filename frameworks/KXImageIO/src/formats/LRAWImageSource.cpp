#include "LRAWImageSource.h"

#include "ImageContainer.h"
#include "ImageSourceFactory.h"
#include "MemoryFile.h"
#include "TIFFHandle.h"
#include "TagText.h"

#include <algorithm>
#include <string>

#include <libraw.h>

namespace KXImageIO {

using namespace std::string_view_literals;

namespace {

std::unique_ptr<LibRaw> makeDecoder()
{
    return std::make_unique<LibRaw>(LIBRAW_OPIONS_NO_MEMERR_CALLBACK | LIBRAW_OPIONS_NO_DATAERR_CALLBACK);
}

bool open(LibRaw &raw, IOStream &stream, const std::filesystem::path &path)
{
    const std::span<const uint8_t> bytes = stream.buffer();
    const int result = bytes.empty() ? raw.open_file(path.c_str())
                                     : raw.open_buffer(const_cast<uint8_t *>(bytes.data()), bytes.size());
    return result == LIBRAW_SUCCESS && raw.imgdata.idata.raw_count > 0;
}

// What raw files begin with: TIFF and its kin, Canon's CR3, Fujifilm, Minolta, Sigma and Contax. LibRaw would
// also take files for raw that only have the size of one.
bool startsLikeRaw(const Probe &probe)
{
    struct Start {
        std::string_view bytes;
        size_t offset;
    };
    constexpr Start starts[] = {
        {"II", 0}, {"MM", 0}, {"ftypcrx ", 4}, {"FUJIFILM", 0}, {"\0MRM"sv, 0}, {"FOVb", 0}, {"ARECOYK", 25}};
    return std::ranges::any_of(
        starts, [&](const Start &start) { return probe.startsWith(start.bytes, start.offset); });
}

// Scanners, microscopes and printers' tools write grey and CMYK files that name a maker of cameras. LibRaw
// takes them for raw.
bool isPlainTIFF(IOStream &stream)
{
    const TIFFHandle tiff = openTIFF(stream);
    if (!tiff)
        return false;
    const auto has = [&](uint32_t tag) {
        uint16_t count = 0;
        const void *values = nullptr;
        return TIFFGetField(tiff.get(), tag, &count, &values) == 1;
    };
    constexpr uint16_t plain[] = {PHOTOMETRIC_MINISWHITE, PHOTOMETRIC_MINISBLACK, PHOTOMETRIC_SEPARATED};
    return std::ranges::count(plain, tiffField<uint16_t>(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_CFA))
        && !has(TIFFTAG_DNGVERSION) && !has(TIFFTAG_SUBIFD);
}

} // namespace

LRAWImageSource::LRAWImageSource()
    : m_raw(makeDecoder())
{
}

LRAWImageSource::~LRAWImageSource() = default;

bool LRAWImageSource::checkImageFormat(const Probe &probe)
{
    return startsLikeRaw(probe) && !isPlainTIFF(probe.stream)
        && open(*makeDecoder(), probe.stream, probe.path);
}

void LRAWImageSource::loadImageHeader()
{
    if (!open(*m_raw, stream(), flags().path))
        throw std::runtime_error("The raw file can't be read");
    m_visibleSize = {m_raw->imgdata.sizes.width, m_raw->imgdata.sizes.height};
    readMetadata();
}

void LRAWImageSource::readMetadata()
{
    const std::span<const uint8_t> file = stream().buffer();
    file.empty() ? metadata().readFile(flags().path) : metadata().readFile(file);
    if (FrameContainer::orientationForMetadata(metadata()) == 0) {
        // By the decoder's numbers for how the camera was held.
        constexpr int orientations[] = {1, 2, 4, 3, 5, 8, 6, 7};
        setOrientation(orientations[m_raw->imgdata.sizes.flip & 7]);
    }
}

void LRAWImageSource::setRawUTI()
{
    std::string identifier = "public.camera-raw-image";
    if (const std::string_view make = m_raw->imgdata.idata.make; !make.empty())
        identifier.append(".").append(make);
    setUTI(inSmallLetters(identifier), true);
}

void LRAWImageSource::loadImageData()
{
    if (flags().quality >= ReadingQuality::Full || !loadThumbnail())
        develop();
    setRawUTI();
}

// The metadata of the raw file are better than what its preview says.
bool LRAWImageSource::loadThumbnail()
{
    const libraw_thumbnail_t &thumbnail = m_raw->imgdata.thumbnail;
    if (m_raw->unpack_thumb() != LIBRAW_SUCCESS || thumbnail.tformat != LIBRAW_THUMBNAIL_JPEG)
        return false;
    MemoryFile preview({reinterpret_cast<const uint8_t *>(thumbnail.thumb), thumbnail.tlength});
    ImageLoadFlags previewFlags = flags();
    previewFlags.path.clear();
    previewFlags.fullSize = m_visibleSize;
    const Metadata ofRaw = metadata();
    bool loaded = true;
    try {
        ImageSourceFactory::imageSourceForPath({}, preview)
            ->loadImage(container(), previewFlags, preview, stopToken());
    } catch (const std::exception &) {
        checkAborting();
        loaded = false;
        container().clear();
    }
    metadata() = ofRaw;
    return loaded;
}

void LRAWImageSource::develop()
{
    if (flags().headerOnly)
        return createFrame({.fullSize = m_visibleSize, .format = {.planes = 3}});
    const std::stop_callback cancel(stopToken(), [this] { m_raw->setCancelFlag(); });
    setUpDevelopment();
    // The decoder keeps the sensor's samples and four others a pixel, all of 16 bits.
    holdMemory(uint64_t(m_visibleSize.area()) * (m_raw->imgdata.params.half_size ? 4 : 10));
    checkResult(m_raw->unpack());
    checkResult(m_raw->dcraw_process());

    KXSize size;
    int colors = 0;
    int bits = 0;
    m_raw->get_mem_image_format(&size.width, &size.height, &colors, &bits);
    createFrame({.fullSize = m_raw->imgdata.params.half_size ? m_visibleSize : size,
        .imageSize = size,
        .format = {.planes = colors}});
    const size_t rowBytes = size_t(size.width) * size_t(colors);
    std::vector<uint8_t> pixels(rowBytes * size_t(size.height));
    checkResult(m_raw->copy_mem_image(pixels.data(), int(rowBytes), 0));
    writer().writeLines(pixels.data(), rowBytes, size.height);
}

void LRAWImageSource::setUpDevelopment()
{
    m_raw->set_progress_handler(
        [](void *source, LibRaw_progress, int, int) {
            return int(static_cast<const LRAWImageSource *>(source)->isAborting());
        },
        this);

    libraw_output_params_t &params = m_raw->imgdata.params;
    const KXSize wanted = flags().requestedSize;
    const int longerSide = std::max(m_visibleSize.width, m_visibleSize.height);
    params.half_size =
        flags().scaled && !wanted.isEmpty() && 2 * std::max(wanted.width, wanted.height) < longerSide;
    params.user_flip = 0; // whoever draws turns the picture
    params.user_qual = 4;
    params.output_bps = 8;
    params.no_auto_bright = 1;
    params.use_auto_wb = 0;
    params.use_camera_wb = 1;
    params.use_camera_matrix = 1;
}

void LRAWImageSource::checkResult(int result)
{
    checkAborting();
    if (result != LIBRAW_SUCCESS)
        throw std::runtime_error(libraw_strerror(result));
}

} // namespace KXImageIO
