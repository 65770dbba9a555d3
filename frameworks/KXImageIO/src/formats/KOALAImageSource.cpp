#include "KOALAImageSource.h"

#include "ImageSourceFactory.h"

#include <array>

namespace KXImageIO {

namespace {

// The screen has 40 x 25 cells of 4 x 8 pixels, and pixels are twice as wide as high.
constexpr int width = 320;
constexpr int height = 200;
constexpr int cellsPerRow = 40;

struct Memory {
    std::array<uint8_t, 2> loadAddress;
    std::array<std::array<uint8_t, 8>, 1000> bitmap; // a byte a row of a cell, two bits a pixel
    std::array<uint8_t, 1000> screen; // the colours of pixels 1 (high half) and 2 (low half)
    std::array<uint8_t, 1000> colors; // that of pixels 3, in the low half
    uint8_t background; // that of pixels 0
};
static_assert(sizeof(Memory) == 10003);

const Palette palette = {{0, 0, 0}, {255, 255, 255}, {170, 17, 17}, {12, 204, 204}, {221, 51, 221},
    {0, 187, 0}, {0, 0, 204}, {255, 255, 140}, {204, 119, 34}, {136, 68, 0}, {255, 153, 136}, {92, 92, 92},
    {170, 170, 170}, {140, 255, 178}, {39, 148, 255}, {196, 196, 196}};

uint8_t colorAt(const Memory &memory, int x, int y)
{
    const size_t cell = size_t(y / 8 * cellsPerRow + x / 8);
    const int shift = 6 - x % 8 / 2 * 2;
    switch (memory.bitmap[cell][size_t(y % 8)] >> shift & 3) {
    case 0:
        return memory.background & 15;
    case 1:
        return memory.screen[cell] >> 4;
    case 2:
        return memory.screen[cell] & 15;
    default:
        return memory.colors[cell] & 15;
    }
}

} // namespace

bool KOALAImageSource::checkImageFormat(const Probe &probe)
{
    // The address that the picture is loaded to.
    return probe.startsWith({"\0\x60", 2});
}

void KOALAImageSource::loadImageHeader()
{
    createFrame({.fullSize = {width, height},
        .format = {.planes = 1,
            .type = BitmapType::Bit4,
            .colorModel = ColorModel::Indexed,
            .palette = std::make_shared<Palette>(palette)}});
    setUTI("public.koala");
}

void KOALAImageSource::loadImageData()
{
    Memory memory{};
    const size_t bytesRead = stream().read(&memory, sizeof memory);
    if (bytesRead <= sizeof memory.loadAddress)
        throw EndOfData();
    std::array<uint8_t, width> row;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            row[size_t(x)] = colorAt(memory, x, y);
        writer().writeLine<uint8_t>(row);
    }
    if (bytesRead < sizeof memory)
        throw EndOfData();
}

} // namespace KXImageIO
