/*
 * Writes the first frame as a GIF of at most 256 colours. Pixels first become either opaque or
 * fully clear, then libimagequant finds a palette and an index for each pixel, and giflib packs
 * the indices into the file. If there are clear pixels, one palette entry stands for them. Both
 * libraries are in C, so handles free their objects when a check throws.
 */
#include "encoders.h"

#include "DecoderMemory.h"
#include "Handle.h"

#include <algorithm>
#include <array>
#include <new>
#include <vector>

#include <gif_lib.h>
#include <libimagequant.h>

namespace {

struct IndexedPicture {
    std::array<GifColorType, 256> colors{};
    int transparent = NO_TRANSPARENT_COLOR;
    std::vector<GifPixelType> pixels;
};

// A pixel of a GIF is there or it isn't.
std::vector<liq_color> pixelsWithoutShades(const OutputPicture::Frame &frame)
{
    std::vector<liq_color> pixels;
    pixels.reserve(size_t(frame.size.width()) * frame.size.height());
    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        const uint8_t *pixel = rows.pixels(y);
        // An alpha of 127 makes a hole and 128 an opaque pixel. Holes lose their colour too, so
        // that they are all the same to the quantizer.
        for (int x = 0; x < frame.size.width(); ++x, pixel += 4)
            pixels.push_back(pixel[3] < 128 ? liq_color{} : liq_color{pixel[0], pixel[1], pixel[2], 255});
    }
    return pixels;
}

IndexedPicture quantized(const OutputPicture::Frame &frame, const CallbackOutput &output)
{
    // The quantizer's image points to these pixels without copying them, so they are declared
    // before it and outlive it.
    const std::vector<liq_color> pixels = pixelsWithoutShades(frame);
    const bool hasHoles = std::ranges::count(pixels, 0, &liq_color::a);
    const KXImageIO::Handle<liq_attr, liq_attr_destroy> settings(liq_attr_create());
    const KXImageIO::Handle<liq_image, liq_image_destroy> image(
        liq_image_create_rgba(settings.get(), pixels.data(), frame.size.width(), frame.size.height(), 0));
    output.check(image != nullptr);
    // Keeps a clear entry in the palette, which the quantizer might otherwise give up for other
    // colours.
    if (hasHoles)
        liq_image_add_fixed_color(image.get(), {});
    liq_result *found = nullptr;
    output.check(liq_image_quantize(image.get(), settings.get(), &found) == LIQ_OK);
    const KXImageIO::Handle<liq_result, liq_result_destroy> result(found);

    IndexedPicture indexed;
    indexed.pixels.resize(pixels.size());
    liq_set_dithering_level(found, 1);
    output.check(
        liq_write_remapped_image(found, image.get(), indexed.pixels.data(), pixels.size()) == LIQ_OK);
    const liq_palette &palette = *liq_get_palette(found);
    for (unsigned i = 0; i < palette.count; ++i) {
        // The palette may have fewer than 256 entries; the rest stay black.
        indexed.colors[i] = {palette.entries[i].r, palette.entries[i].g, palette.entries[i].b};
        if (hasHoles && palette.entries[i].a == 0)
            indexed.transparent = int(i);
    }
    // Dithering must not fill any hole.
    for (size_t i = 0; hasHoles && i < pixels.size(); ++i) {
        if (pixels[i].a == 0)
            indexed.pixels[i] = GifPixelType(indexed.transparent);
    }
    return indexed;
}

void closeGIF(GifFileType *gif)
{
    EGifCloseFile(gif, nullptr);
}

} // namespace

void encodeGIF(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    constexpr uint64_t bytesPerPixel = 24; // with the quantizer's copy in floats
    const OutputPicture::Frame &frame = picture.frames.front();
    const int width = frame.size.width();
    const int height = frame.size.height();
    // The first factor has 64 bits, so the product can't overflow an int: 10,000 by 10,000 pixels
    // make 2,400,000,000 bytes.
    const KXImageIO::DecoderMemory memory(bytesPerPixel * width * height, picture.stop);
    CallbackOutput output(device);
    IndexedPicture indexed = quantized(frame, output);

    // giflib takes any count other than the requested one for a failure, hence the 0.
    const auto write = [](GifFileType *gif, const GifByteType *data, int size) {
        return static_cast<CallbackOutput *>(gif->UserData)->write(data, size_t(size)) ? size : 0;
    };
    KXImageIO::Handle<GifFileType, closeGIF> gif(EGifOpen(&output, write, nullptr));
    if (!gif)
        throw std::bad_alloc();
    // Asks for GIF89a, the version that has the extension for transparency.
    EGifSetGifVersion(gif.get(), true);
    const ColorMapObject colors{int(indexed.colors.size()), 8, false, indexed.colors.data()};
    output.check(EGifPutScreenDesc(gif.get(), width, height, 8, 0, &colors));
    if (indexed.transparent != NO_TRANSPARENT_COLOR) {
        // The 1 says that the last byte is a transparent index; the two zeros are the delay.
        const GifByteType control[] = {1, 0, 0, GifByteType(indexed.transparent)};
        output.check(EGifPutExtension(gif.get(), GRAPHICS_EXT_FUNC_CODE, sizeof control, control));
    }
    // Without colours of its own, the image uses those of the screen above.
    output.check(EGifPutImageDesc(gif.get(), 0, 0, width, height, false, nullptr));
    for (int y = 0; y < height; ++y)
        output.check(EGifPutLine(gif.get(), &indexed.pixels[size_t(y) * width], width));
    // Closing writes the end of the file and can fail, so it is checked here. release() keeps the
    // handle from closing the file again.
    output.check(EGifCloseFile(gif.release(), nullptr));
}
