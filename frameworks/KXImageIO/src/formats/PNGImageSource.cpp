#include "PNGImageSource.h"

#include "MemoryFile.h"
#include "claims.h"
#include "pngMetadata.h"

#include <algorithm>
#include <optional>

namespace KXImageIO {

static constexpr int rowsAtOnce = 16;

void PNGImageSource::loadImageData()
{
    readPNGMetadata(stream(), metadata());
    const PNGAnimation animation(stream());
    stream().seek(0);
    if (animation.frames().size() > 1) {
        setAnimates(animation.frames().size());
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
    std::optional<AnimationCanvas> canvas;
    std::vector<uint8_t> pixels;
    int count = 0;
    for (const PNGAnimation::Frame &frame : animation.frames()) {
        const std::vector<uint8_t> file = animation.file(frame);
        MemoryFile frameStream(file);
        PNGDecoder decoder(frameStream, PNGDecoder::Alpha::Always);
        const LayerFormat format = decoder.format();
        if (!canvas)
            canvas.emplace(size, format.planes);
        createFrame({.fullSize = size, .format = format, .changed = canvas->changedBy(frame.region)});
        setUTI("public.png");
        checkAborting();
        readPixels(decoder, pixels);
        canvas->beginFrame(frame.region, frame.dispose);
        canvas->draw(pixels.data(), frame.blends);
        writeCanvas(*canvas);
        setDelay(count++, frame.delay);
    }
}

} // namespace KXImageIO
