/*
 * Decodes still and animated WebP from bytes that all lie in memory. loadImageData sets up the
 * demuxer, then the canvas size, then the metadata, and hands over to loadPicture or
 * loadAnimation, which put the profile read before into their frames. Stills are decoded step by
 * step and written as rows arrive; animations are decoded frame by frame and drawn onto a canvas
 * that is written after each.
 */
#include "WebPImageSource.h"

#include "AnimationCanvas.h"
#include "DecoderThreads.h"
#include "ImageSourceFactory.h"
#include "WholeFile.h"

#include <algorithm>
#include <vector>
#include <webp/decode.h>

namespace KXImageIO {

// The decoder sees this much more of a picture between two looks at whether the load must stop.
static constexpr size_t BytesAtOnce = 64 * 1024;

bool WebPImageSource::checkImageFormat(const Probe &probe)
{
    // The four bytes between hold the length of the RIFF data.
    return probe.startsWith("RIFF") && probe.startsWith("WEBP", 8);
}

static WebPDecoderConfig configFor(WEBP_CSP_MODE colors, const DecoderThreads &threads)
{
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config))
        throw std::runtime_error("The WebP library has another version");
    config.output.colorspace = colors;
    config.options.use_threads = threads.count() > 1;
    return config;
}

void WebPImageSource::loadImageData()
{
    // The demuxer keeps pointers into these bytes, so whatever uses it has to run before this
    // function returns.
    const WholeFile file(stream());
    const WebPData data{file.data(), file.size()};
    WebPDemuxState state;
    // The partial variant also accepts a file that is cut short.
    m_demuxer.reset(WebPDemuxPartial(&data, &state));
    if (!m_demuxer)
        throw std::runtime_error("Damaged WebP picture");

    m_canvas = {int(WebPDemuxGetI(m_demuxer.get(), WEBP_FF_CANVAS_WIDTH)),
        int(WebPDemuxGetI(m_demuxer.get(), WEBP_FF_CANVAS_HEIGHT))};
    const bool animates = WebPDemuxGetI(m_demuxer.get(), WEBP_FF_FORMAT_FLAGS) & ANIMATION_FLAG;
    // A frame of an animation may be as large as the canvas that it is drawn on.
    holdMemory(uint64_t(m_canvas.area()) * 4 * (animates ? 2 : 1));
    readMetadata();
    if (animates)
        loadAnimation();
    else
        loadPicture();
}

void WebPImageSource::readMetadata()
{
    if (const auto profile = chunk("ICCP"); !profile.empty())
        m_profile = std::make_shared<ICCProfile>(profile.begin(), profile.end());
    if (const auto exif = chunk("EXIF"); !exif.empty())
        metadata().readExifProfile(exif);
    // Chunk names have four characters, so this one ends in a space.
    if (const auto xmp = chunk("XMP "); !xmp.empty())
        metadata().readXMPPacket(xmp);
}

std::span<const uint8_t> WebPImageSource::chunk(const char *name) const
{
    WebPChunkIterator chunk;
    std::span<const uint8_t> bytes;
    if (WebPDemuxGetChunk(m_demuxer.get(), name, 1, &chunk))
        bytes = {chunk.chunk.bytes, chunk.chunk.size}; // they lie in the file
    WebPDemuxReleaseChunkIterator(&chunk);
    return bytes;
}

// Rows are written as they are decoded, so that a file cut short shows what it has.
void WebPImageSource::loadPicture()
{
    WebPIterator frame;
    if (!WebPDemuxGetFrame(m_demuxer.get(), 1, &frame))
        throw EndOfData();
    const std::unique_ptr<WebPIterator, HandleDeleter<WebPDemuxReleaseIterator>> release(&frame);

    const LayerFormat format{
        .planes = frame.has_alpha ? 4 : 3, .alpha = frame.has_alpha != 0, .profile = m_profile};
    // The decoder reduces fast but coarsely, so the last halving is left to the writer.
    const KXSize fullSize{frame.width, frame.height};
    const KXSize wanted = flags().getScaledSize(fullSize);
    // For 4000 by 3000 pixels and a wanted 500 by 375, the decoder reduces to 1000 by 750 and the
    // writer halves that. A wanted 1500 by 1125 fails the test and the picture is decoded in full.
    const bool reduces = 4 * wanted.width <= fullSize.width && 4 * wanted.height <= fullSize.height;
    const KXSize size = reduces ? KXSize{2 * wanted.width, 2 * wanted.height} : fullSize;
    createFrame({.fullSize = fullSize, .imageSize = size, .format = format});
    setUTI("com.google.webp");

    const DecoderThreads threads;
    WebPDecoderConfig config = configFor(frame.has_alpha ? MODE_RGBA : MODE_RGB, threads);
    config.options.use_scaling = reduces;
    config.options.scaled_width = size.width;
    config.options.scaled_height = size.height;
    // Declared before the decoder, so it is freed after it, also when something throws.
    const std::unique_ptr<WebPDecBuffer, HandleDeleter<WebPFreeDecBuffer>> buffer(&config.output);
    const Handle<WebPIDecoder, WebPIDelete> decoder(WebPIDecode(nullptr, 0, &config));

    VP8StatusCode status = VP8_STATUS_SUSPENDED;
    for (size_t given = 0; status == VP8_STATUS_SUSPENDED && given < frame.fragment.size;) {
        checkAborting();
        // given counts from the start of the data, because WebPIUpdate wants all of it each time:
        // 150000 bytes go in as 65536, 131072 and 150000.
        given = std::min(given + BytesAtOnce, frame.fragment.size);
        status = WebPIUpdate(decoder.get(), frame.fragment.bytes, given);
        int rows = 0;
        int rowBytes = 0;
        // rows counts all decoded so far, so only those past the writer's row are new. The pointer
        // is null until there are some.
        if (const uint8_t *pixels = WebPIDecGetRGB(decoder.get(), &rows, nullptr, nullptr, &rowBytes))
            writer().writeLines(pixels + size_t(writer().row()) * rowBytes, rowBytes, rows - writer().row());
    }
    // All bytes are used up and the decoder still wants more: the file ends early, with its rows
    // already written.
    if (status == VP8_STATUS_SUSPENDED)
        throw EndOfData();
    if (status != VP8_STATUS_OK)
        throw EndOfData("Damaged WebP picture");
}

void WebPImageSource::loadAnimation()
{
    WebPIterator frame;
    if (!WebPDemuxGetFrame(m_demuxer.get(), 1, &frame))
        throw EndOfData();
    const std::unique_ptr<WebPIterator, HandleDeleter<WebPDemuxReleaseIterator>> release(&frame);

    setAnimates(WebPDemuxGetI(m_demuxer.get(), WEBP_FF_FRAME_COUNT));
    const DecoderThreads threads;
    AnimationCanvas canvas(m_canvas, 4);
    // Kept across frames so that its memory is reused.
    std::vector<uint8_t> pixels;
    do {
        const KXRect region(frame.x_offset, frame.y_offset, frame.width, frame.height);
        createFrame({.fullSize = m_canvas,
            .format = {.planes = 4, .alpha = true, .profile = m_profile},
            .changed = canvas.changedBy(region)});
        setUTI("com.google.webp");
        checkAborting();

        WebPDecoderConfig config = configFor(MODE_RGBA, threads);
        pixels.resize(size_t(region.size().area()) * 4);
        // The decoder writes straight into pixels, so there is no output buffer to free as in
        // loadPicture.
        config.output.is_external_memory = 1;
        config.output.u.RGBA = {pixels.data(), frame.width * 4, pixels.size()};
        // Ends the load; frames before this one have been written already.
        if (!frame.complete
            || WebPDecode(frame.fragment.bytes, frame.fragment.size, &config) != VP8_STATUS_OK)
            throw EndOfData("Damaged WebP animation");
        canvas.beginFrame(region,
            frame.dispose_method == WEBP_MUX_DISPOSE_BACKGROUND ? AnimationCanvas::Dispose::Clear
                                                                : AnimationCanvas::Dispose::Keep);
        canvas.draw(pixels.data(), frame.blend_method == WEBP_MUX_BLEND);
        writeCanvas(canvas);
        // Frames are numbered from 1 and last milliseconds: frame 1 with 40 sets a delay of 0.04
        // at index 0.
        setDelay(size_t(frame.frame_num) - 1, frame.duration / 1000.0);
    } while (WebPDemuxNextFrame(&frame));
}

} // namespace KXImageIO
