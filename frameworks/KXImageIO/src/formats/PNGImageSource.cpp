#include "PNGImageSource.h"

#include "MemoryFile.h"
#include "claims.h"
#include "pngMetadata.h"

#include <algorithm>
#include <optional>

namespace KXImageIO {

namespace {

constexpr int rowsAtOnce = 16;

void blendPixel(uint8_t *below, const uint8_t *above, int planes)
{
    const int colors = planes - 1;
    const int aboveWeight = 255 * above[colors];
    const int belowWeight = (255 - above[colors]) * below[colors];
    const int weight = aboveWeight + belowWeight;
    if (weight == 0)
        return;
    for (int i = 0; i < colors; ++i)
        below[i] = uint8_t((above[i] * aboveWeight + below[i] * belowWeight) / weight);
    below[colors] = uint8_t(weight / 255);
}

// The picture as the frames so far have left it: bytes, the last plane alpha.
class Canvas {
public:
    Canvas(KXSize size, int planes)
        : m_planes(planes)
        , m_rowBytes(size_t(size.width) * size_t(planes))
        , m_pixels(m_rowBytes * size_t(size.height))
    {
    }

    size_t rowBytes() const { return m_rowBytes; }
    const std::vector<uint8_t> &pixels() const { return m_pixels; }

    void draw(const PNGAnimation::Frame &frame, const std::vector<uint8_t> &pixels);
    // Makes room for the next frame.
    void dispose(const PNGAnimation::Frame &frame);

private:
    uint8_t *row(const KXRect &region, int y)
    {
        return m_pixels.data() + size_t(region.y + y) * m_rowBytes + size_t(region.x) * size_t(m_planes);
    }

    int m_planes;
    size_t m_rowBytes;
    std::vector<uint8_t> m_pixels;
    std::vector<uint8_t> m_before; // for a frame that leaves no trace
};

void Canvas::draw(const PNGAnimation::Frame &frame, const std::vector<uint8_t> &pixels)
{
    if (frame.dispose == PNGAnimation::Dispose::Restore)
        m_before = m_pixels;
    const size_t frameRowBytes = size_t(frame.region.width) * size_t(m_planes);
    for (int y = 0; y < frame.region.height; ++y) {
        const uint8_t *from = pixels.data() + size_t(y) * frameRowBytes;
        uint8_t *to = row(frame.region, y);
        if (!frame.blend) {
            std::copy_n(from, frameRowBytes, to);
            continue;
        }
        for (size_t i = 0; i < frameRowBytes; i += size_t(m_planes))
            blendPixel(to + i, from + i, m_planes);
    }
}

void Canvas::dispose(const PNGAnimation::Frame &frame)
{
    if (frame.dispose == PNGAnimation::Dispose::Restore)
        m_pixels.swap(m_before);
    if (frame.dispose != PNGAnimation::Dispose::Clear)
        return;
    for (int y = 0; y < frame.region.height; ++y)
        std::fill_n(row(frame.region, y), frame.region.width * m_planes, uint8_t(0));
}

} // namespace

void PNGImageSource::loadImageData()
{
    readPNGMetadata(stream(), metadata());
    const PNGAnimation animation(stream());
    stream().seek(0);
    if (animation.frames().size() > 1) {
        setAnimates();
        loadAnimation(animation);
    } else {
        loadPicture();
    }
}

void PNGImageSource::loadPicture()
{
    PNGDecoder decoder(stream(), PNGDecoder::Alpha::AsStored);
    createFrame({.fullSize = decoder.size(), .format = decoder.format()});
    setUTI("public.png");
    if (decoder.passes() > 1)
        writeInterlaced(decoder);
    else
        writeRows(decoder);
}

void PNGImageSource::writeRows(PNGDecoder &decoder)
{
    const size_t rowBytes = decoder.rowBytes();
    const int height = decoder.size().height;
    std::vector<uint8_t> batch(rowBytes * rowsAtOnce);
    for (int y = 0; y < height; y += rowsAtOnce) {
        checkAborting();
        const int count = std::min(rowsAtOnce, height - y);
        for (int i = 0; i < count; ++i)
            decoder.readRow(batch.data() + size_t(i) * rowBytes);
        writer().writeLines(batch.data(), rowBytes, count);
    }
}

// Each pass covers the whole picture, so that a file that ends early shows all of it, if coarser.
void PNGImageSource::writeInterlaced(PNGDecoder &decoder)
{
    std::vector<uint8_t> pixels;
    auto write = [&] { writer().writeLines(pixels.data(), decoder.rowBytes(), decoder.size().height); };
    try {
        readPixels(decoder, pixels);
    } catch (const EndOfData &) {
        write();
        throw;
    }
    write();
}

void PNGImageSource::readPixels(PNGDecoder &decoder, std::vector<uint8_t> &pixels)
{
    const size_t rowBytes = decoder.rowBytes();
    const int height = decoder.size().height;
    holdMemory(uint64_t(rowBytes) * uint64_t(height));
    pixels.assign(rowBytes * size_t(height), 0);
    for (int pass = 0; pass < decoder.passes(); ++pass) {
        for (int y = 0; y < height; ++y) {
            if (y % rowsAtOnce == 0)
                checkAborting();
            decoder.readRow(pixels.data() + size_t(y) * rowBytes);
        }
    }
}

void PNGImageSource::loadAnimation(const PNGAnimation &animation)
{
    const KXSize size = animation.size();
    checkPixels(stream(), uint64_t(size.width), uint64_t(size.height));
    std::optional<Canvas> canvas;
    int count = 0;
    for (const PNGAnimation::Frame &frame : animation.frames()) {
        const std::vector<uint8_t> file = animation.file(frame);
        MemoryFile frameStream(file);
        PNGDecoder decoder(frameStream, PNGDecoder::Alpha::Always);
        const LayerFormat format = decoder.format();
        createFrame({.fullSize = size, .format = format});
        setUTI("public.png");
        checkAborting();
        std::vector<uint8_t> pixels;
        readPixels(decoder, pixels);
        if (!canvas)
            canvas.emplace(size, format.planes);
        canvas->draw(frame, pixels);
        writer().writeLines(canvas->pixels().data(), canvas->rowBytes(), size.height);
        canvas->dispose(frame);
        setDelay(count++, frame.delay);
    }
}

} // namespace KXImageIO
