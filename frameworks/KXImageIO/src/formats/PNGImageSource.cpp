#include "PNGImageSource.h"

#include "MemoryFile.h"

#include <algorithm>

namespace KXImageIO {

namespace {

constexpr int batchRows = 16;

// The picture as the frames so far have left it: bytes, the last plane alpha.
struct Canvas {
    int planes;
    size_t rowBytes;
    std::vector<uint8_t> pixels;

    uint8_t *pixel(int x, int y) { return pixels.data() + size_t(y) * rowBytes + size_t(x) * size_t(planes); }
};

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

void draw(Canvas &canvas, const PNGAnimation::Frame &frame, const std::vector<uint8_t> &pixels)
{
    const KXRect &region = frame.region;
    const size_t rowBytes = size_t(region.width) * size_t(canvas.planes);
    for (int y = 0; y < region.height; ++y) {
        const uint8_t *from = pixels.data() + size_t(y) * rowBytes;
        uint8_t *to = canvas.pixel(region.x, region.y + y);
        if (!frame.blend) {
            std::copy_n(from, rowBytes, to);
            continue;
        }
        for (size_t i = 0; i < rowBytes; i += size_t(canvas.planes))
            blendPixel(to + i, from + i, canvas.planes);
    }
}

void clear(Canvas &canvas, const KXRect &region)
{
    for (int y = 0; y < region.height; ++y)
        std::fill_n(canvas.pixel(region.x, region.y + y), region.width * canvas.planes, uint8_t(0));
}

} // namespace

void PNGImageSource::loadImageData()
{
    const PNGAnimation animation(stream());
    stream().seek(0);
    if (animation.frames().size() > 1)
        loadAnimation(animation);
    else
        loadPicture();
}

void PNGImageSource::loadPicture()
{
    PNGDecoder decoder(stream(), PNGDecoder::Alpha::AsStored);
    createFrame({ .fullSize = decoder.size(), .format = decoder.format() });
    setUTI("public.png");
    decoder.readMetadata(metadata());
    if (decoder.passes() > 1)
        writeInterlaced(decoder);
    else
        writeRows(decoder);
}

void PNGImageSource::writeRows(PNGDecoder &decoder)
{
    const size_t rowBytes = decoder.rowBytes();
    const int height = decoder.size().height;
    std::vector<uint8_t> batch(rowBytes * batchRows);
    for (int y = 0; y < height; y += batchRows) {
        checkAborting();
        const int count = std::min(batchRows, height - y);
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
    checkMemory(uint64_t(rowBytes) * uint64_t(height));
    pixels.assign(rowBytes * size_t(height), 0);
    for (int pass = 0; pass < decoder.passes(); ++pass) {
        for (int y = 0; y < height; ++y) {
            if (y % batchRows == 0)
                checkAborting();
            decoder.readRow(pixels.data() + size_t(y) * rowBytes);
        }
    }
}

void PNGImageSource::loadAnimation(const PNGAnimation &animation)
{
    const KXSize size = animation.size();
    Canvas canvas;
    uint64_t totalBytes = 0;
    for (size_t i = 0; i < animation.frames().size(); ++i) {
        const PNGAnimation::Frame &frame = animation.frames()[i];
        const std::vector<uint8_t> file = animation.file(frame);
        MemoryFile frameStream(file);
        PNGDecoder decoder(frameStream, PNGDecoder::Alpha::Always);
        std::vector<uint8_t> pixels;
        readPixels(decoder, pixels);

        const LayerFormat format = decoder.format();
        const size_t rowBytes = size_t(size.width) * size_t(format.planes);
        totalBytes += rowBytes * size_t(size.height);
        checkMemory(totalBytes);
        createFrame({ .fullSize = size, .format = format });
        setUTI("public.png");
        if (i == 0) {
            canvas = { format.planes, rowBytes, std::vector<uint8_t>(rowBytes * size_t(size.height)) };
            decoder.readMetadata(metadata());
        }

        const std::vector<uint8_t> before =
            frame.dispose == PNGAnimation::Dispose::Restore ? canvas.pixels : std::vector<uint8_t>();
        draw(canvas, frame, pixels);
        writer().writeLines(canvas.pixels.data(), rowBytes, size.height);
        setDelay(int(i), frame.delay);
        if (i > 0)
            setAnimates();
        if (frame.dispose == PNGAnimation::Dispose::Clear)
            clear(canvas, frame.region);
        else if (frame.dispose == PNGAnimation::Dispose::Restore)
            canvas.pixels = before;
    }
}

} // namespace KXImageIO
