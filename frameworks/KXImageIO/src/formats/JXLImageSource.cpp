#include "JXLImageSource.h"

#include "CodedColors.h"
#include "ImageSourceFactory.h"
#include "WholeFile.h"
#include "claims.h"
#include "exifBox.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace KXImageIO {

// The decoder sees this much more of the file between two looks at whether the load must stop.
static constexpr size_t InputStep = 256 * 1024;
static constexpr size_t BoxStep = 64 * 1024;
// Boxes may be packed, so their size says nothing about what they unpack to.
static constexpr size_t LargestBox = 64 * 1024 * 1024;

static void require(JxlDecoderStatus status)
{
    if (status != JXL_DEC_SUCCESS)
        throw EndOfData("Damaged JPEG XL picture");
}

// The decoder holds every channel, shown or not, and ends the program when it finds no memory for them.
static uint64_t costOfRows(const JxlBasicInfo &info, uint32_t rows)
{
    constexpr uint64_t usualChannels = 4;
    return rows * std::max<uint64_t>(usualChannels, info.num_color_channels + info.num_extra_channels)
        / usualChannels;
}

// A frame is composed of any number of layers of any size, which a decoder that composes doesn't tell.
// Answers the file up to the first frame that claims too much. Damage is left to the decoding.
static std::span<const uint8_t> affordablePart(std::span<const uint8_t> file, const IOStream &stream)
{
    const Handle<JxlDecoder, JxlDecoderDestroy> decoder(JxlDecoderCreate(nullptr));
    require(JxlDecoderSubscribeEvents(decoder.get(), JXL_DEC_FRAME));
    require(JxlDecoderSetCoalescing(decoder.get(), JXL_FALSE));
    require(JxlDecoderSetInput(decoder.get(), file.data(), file.size()));

    JxlBasicInfo info;
    JxlFrameHeader layer;
    size_t shownFrames = 0;
    std::optional<size_t> startOfFrame; // within the header of its first layer
    uint64_t composedBytes = 0;
    while (JxlDecoderProcessInput(decoder.get()) == JXL_DEC_FRAME) {
        require(JxlDecoderGetBasicInfo(decoder.get(), &info));
        require(JxlDecoderGetFrameHeader(decoder.get(), &layer));
        const size_t left = JxlDecoderReleaseInput(decoder.get());
        require(JxlDecoderSetInput(decoder.get(), file.last(left).data(), left));
        startOfFrame = startOfFrame.value_or(file.size() - left - 1);

        const uint32_t width = std::max(info.xsize, layer.layer_info.xsize);
        const uint64_t rows = costOfRows(info, std::max(info.ysize, layer.layer_info.ysize));
        checkPixels(stream, width, rows);
        composedBytes += width * rows * 4;
        if (!mayHoldFrames(stream, composedBytes)) {
            if (shownFrames == 0)
                throw std::runtime_error("The picture is larger than its file can hold");
            return file.first(*startOfFrame);
        }
        if (layer.duration > 0) {
            ++shownFrames;
            startOfFrame.reset();
        }
    }
    return file;
}

bool JXLImageSource::checkImageFormat(const Probe &probe)
{
    using namespace std::string_view_literals;
    return probe.startsWith("\0\0\0\x0CJXL \r\n\x87\n"sv) || probe.startsWith("\xFF\x0A"sv);
}

void JXLImageSource::loadImageData()
{
    m_runner.reset(JxlResizableParallelRunnerCreate(nullptr));
    m_decoder.reset(JxlDecoderCreate(nullptr));
    require(JxlDecoderSetParallelRunner(m_decoder.get(), JxlResizableParallelRunner, m_runner.get()));
    // Boxes may stand behind the frames, which the decoder skips unless it is asked for their pixels.
    const int pixels = flags().headerOnly ? 0 : JXL_DEC_FULL_IMAGE;
    require(JxlDecoderSubscribeEvents(
        m_decoder.get(), JXL_DEC_BASIC_INFO | JXL_DEC_COLOR_ENCODING | JXL_DEC_FRAME | JXL_DEC_BOX | pixels));
    require(JxlDecoderSetUnpremultiplyAlpha(m_decoder.get(), JXL_TRUE));
    JxlDecoderSetDecompressBoxes(m_decoder.get(), JXL_TRUE);

    setUpright();
    const WholeFile file(stream());
    decode(flags().headerOnly ? file.bytes() : affordablePart(file.bytes(), stream()));
    finishBox();
    if (m_pixels)
        writeUnfinishedFrame();
    else if (flags().headerOnly)
        describeFrame();
}

// Another box may always follow, so the decoder still asks for more at the end of a sound container.
void JXLImageSource::decode(std::span<const uint8_t> file)
{
    for (size_t given = 0;;) {
        checkAborting();
        const JxlDecoderStatus event = JxlDecoderProcessInput(m_decoder.get());
        if (event == JXL_DEC_SUCCESS || (event == JXL_DEC_NEED_MORE_INPUT && given == file.size()))
            return;
        if (event != JXL_DEC_NEED_MORE_INPUT) {
            handle(event);
            continue;
        }
        const size_t consumed = given - JxlDecoderReleaseInput(m_decoder.get());
        given = std::min(file.size(), given + InputStep);
        require(JxlDecoderSetInput(m_decoder.get(), file.data() + consumed, given - consumed));
    }
}

void JXLImageSource::handle(JxlDecoderStatus event)
{
    switch (event) {
    case JXL_DEC_BASIC_INFO:
        return readBasicInfo();
    case JXL_DEC_COLOR_ENCODING:
        return readProfile();
    case JXL_DEC_FRAME:
        return readFrameHeader();
    case JXL_DEC_NEED_IMAGE_OUT_BUFFER:
        return provideImageBuffer();
    case JXL_DEC_FULL_IMAGE:
        return writeFrame();
    case JXL_DEC_BOX:
        finishBox();
        return beginBox();
    case JXL_DEC_BOX_NEED_MORE_OUTPUT:
        return growBox();
    default:
        throw EndOfData("Damaged JPEG XL picture");
    }
}

void JXLImageSource::readBasicInfo()
{
    require(JxlDecoderGetBasicInfo(m_decoder.get(), &m_info));
    checkPixels(stream(), m_info.xsize, costOfRows(m_info, m_info.ysize));
    const int useful = int(JxlResizableParallelRunnerSuggestThreads(m_info.xsize, m_info.ysize));
    JxlResizableParallelRunnerSetThreads(m_runner.get(), std::min(useful, m_threads.count()));

    m_format.alpha = m_info.alpha_bits > 0;
    m_format.planes = int(m_info.num_color_channels) + m_format.alpha;
    m_format.colorModel = m_info.num_color_channels == 1 ? ColorModel::Grey : ColorModel::RGB;

    m_pixelFormat = {uint32_t(m_format.planes), JXL_TYPE_UINT8, JXL_NATIVE_ENDIAN, 0};
    if (m_info.exponent_bits_per_sample > 0) {
        m_format.type = BitmapType::Float;
        m_pixelFormat.data_type = JXL_TYPE_FLOAT;
    } else if (m_info.bits_per_sample > 8) {
        m_format.type = BitmapType::UInt16;
        m_pixelFormat.data_type = JXL_TYPE_UINT16;
    }
    if (m_info.have_animation)
        setAnimates();
}

// The decoder's own profiles for high dynamic range make white of the brightest light that could be told.
static std::optional<CodedColors> highRangeColors(const JxlDecoder *decoder)
{
    JxlColorEncoding encoding{};
    if (JxlDecoderGetColorAsEncodedProfile(decoder, nullptr, JXL_COLOR_PROFILE_TARGET_DATA, &encoding)
        != JXL_DEC_SUCCESS)
        return {};
    CodedColors colors{int(encoding.primaries), int(encoding.transfer_function)};
    if (colors.primaries == CodedColors::CinemaP3 && encoding.white_point == JXL_WHITE_POINT_D65)
        colors.primaries = CodedColors::DisplayP3;
    const bool isHigh = colors.transfer == CodedColors::PQ || colors.transfer == CodedColors::HLG;
    return isHigh ? std::optional(colors) : std::nullopt;
}

// The profile of the pixels that the decoder delivers, which may differ from that of the original picture.
void JXLImageSource::readProfile()
{
    if (const auto colors = highRangeColors(m_decoder.get())) {
        m_format.profile = colors->profile();
        return;
    }
    size_t size = 0;
    if (JxlDecoderGetICCProfileSize(m_decoder.get(), &m_pixelFormat, JXL_COLOR_PROFILE_TARGET_DATA, &size)
            != JXL_DEC_SUCCESS
        || size == 0)
        return;
    auto profile = std::make_shared<ICCProfile>(size);
    require(JxlDecoderGetColorAsICCProfile(
        m_decoder.get(), &m_pixelFormat, JXL_COLOR_PROFILE_TARGET_DATA, profile->data(), size));
    m_format.profile = profile;
}

void JXLImageSource::readFrameHeader()
{
    JxlFrameHeader header;
    require(JxlDecoderGetFrameHeader(m_decoder.get(), &header));
    const JxlAnimationHeader &clock = m_info.animation;
    m_delay = clock.tps_numerator ? double(header.duration) * clock.tps_denominator / clock.tps_numerator : 0;
}

void JXLImageSource::provideImageBuffer()
{
    require(JxlDecoderImageOutBufferSize(m_decoder.get(), &m_pixelFormat, &m_pixelsSize));
    holdMemory(m_pixelsSize);
    // Zeroed pages cost nothing until the decoder fills them.
    m_pixels.reset(std::calloc(m_pixelsSize, 1));
    if (!m_pixels)
        throw std::bad_alloc();
    require(JxlDecoderSetImageOutBuffer(m_decoder.get(), &m_pixelFormat, m_pixels.get(), m_pixelsSize));
}

void JXLImageSource::describeFrame()
{
    createFrame({.fullSize = {int(m_info.xsize), int(m_info.ysize)}, .format = m_format});
    setUTI("public.jpeg-xl");
}

void JXLImageSource::writeFrame()
{
    describeFrame();
    const KXSize size{int(m_info.xsize), int(m_info.ysize)};
    if (m_info.have_animation)
        setDelay(m_frames, m_delay);
    ++m_frames;

    const size_t rowBytes = m_pixelsSize / size.height;
    if (m_format.type == BitmapType::Float)
        writer().writeLines(static_cast<const float *>(m_pixels.get()), rowBytes, size.height);
    else if (m_format.type == BitmapType::UInt16)
        writer().writeLines(static_cast<const uint16_t *>(m_pixels.get()), rowBytes, size.height);
    else
        writer().writeLines(static_cast<const uint8_t *>(m_pixels.get()), rowBytes, size.height);
    m_pixels.reset();
}

// Of a file that was cut short, the decoder draws a coarser picture from what came.
void JXLImageSource::writeUnfinishedFrame()
{
    if (JxlDecoderFlushImage(m_decoder.get()) == JXL_DEC_SUCCESS)
        writeFrame();
    throw EndOfData();
}

void JXLImageSource::beginBox()
{
    JxlBoxType type;
    require(JxlDecoderGetBoxType(m_decoder.get(), type, JXL_TRUE));
    const std::string_view name(type, sizeof type);
    if (name != "Exif" && name != "xml ")
        return;
    m_boxType = name;
    m_box.resize(BoxStep);
    require(JxlDecoderSetBoxBuffer(m_decoder.get(), m_box.data(), m_box.size()));
}

void JXLImageSource::growBox()
{
    const size_t filled = m_box.size() - JxlDecoderReleaseBoxBuffer(m_decoder.get());
    if (filled >= LargestBox)
        throw EndOfData("Damaged JPEG XL picture");
    m_box.resize(filled * 2 + BoxStep);
    require(JxlDecoderSetBoxBuffer(m_decoder.get(), m_box.data() + filled, m_box.size() - filled));
}

void JXLImageSource::finishBox()
{
    if (m_boxType.empty())
        return;
    m_box.resize(m_box.size() - JxlDecoderReleaseBoxBuffer(m_decoder.get()));
    if (std::exchange(m_boxType, {}) == "Exif")
        metadata().readExifProfile(exifInBox(m_box));
    else
        metadata().readXMPPacket(m_box);
    setUpright(); // whatever the box says
}

} // namespace KXImageIO
