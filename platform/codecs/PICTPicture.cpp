#include "PICTPicture.h"

#include "ByteCursor.h"
#include "unpackBits.h"

#include <algorithm>
#include <stdexcept>

using namespace KXImageIO;
using namespace std::string_view_literals;

namespace {

constexpr size_t pictVersionOffset = 522;
constexpr std::string_view pictVersion2 = "\x00\x11\x02\xFF\x0C\x00"sv; // and the opcode of its header

enum class PICTOpcode {
    Nothing = 0,
    Clip = 0x01,
    DefaultHighlight = 0x1E,
    DirectBitsRect = 0x9A,
    ShortComment = 0xA0,
    LongComment = 0xA1,
    EndOfPicture = 0xFF
};

struct PICTRect {
    int top, left, height, width;
};

std::runtime_error unknownPICT()
{
    return std::runtime_error("A PICT that is no photo");
}

PICTRect takePICTRect(ByteCursor &file)
{
    const auto next = [&] { return int(int16_t(file.takeBigEndian(2))); };
    const int top = next();
    const int left = next();
    const int bottom = next();
    return {top, left, bottom - top, next() - left};
}

// A row is packed plane by plane, alpha first; but that of one pixel is as it is. Answers whether there is
// alpha.
bool readPixelMap(ByteCursor &file, const PICTRect &frame, std::vector<uint8_t> &pixels)
{
    file.take(4);
    const uint64_t rowBytes = file.takeBigEndian(2) & 0x7FFF;
    const PICTRect bounds = takePICTRect(file);
    file.take(2);
    const uint64_t packing = file.takeBigEndian(2);
    file.take(14);
    const uint64_t depth = file.takeBigEndian(2);
    const uint64_t planes = file.takeBigEndian(2);
    file.take(22);
    const PICTRect place = takePICTRect(file);
    file.take(2);

    const bool isPacked = rowBytes >= 8;
    const int left = place.left - frame.left;
    const int top = place.top - frame.top;
    if (depth != 32 || (planes != 3 && planes != 4) || (isPacked ? packing != 4 : place.width != 1)
        || place.width != bounds.width || place.height != bounds.height || place.width < 1 || left < 0
        || top < 0 || left + place.width > frame.width || top + place.height > frame.height)
        throw unknownPICT();

    const size_t width = size_t(place.width);
    std::vector<uint8_t> row(4 * width, 255);
    for (int y = top; y < top + place.height; ++y) {
        const auto stored = std::span(row).last(planes * width);
        if (isPacked)
            unpackBits(file.take(file.takeBigEndian(rowBytes > 250 ? 2 : 1)), stored);
        else
            std::ranges::copy(file.take(4).last(planes), stored.begin());
        uint8_t *pixel = &pixels[4 * (size_t(y) * size_t(frame.width) + size_t(left))];
        for (size_t i = 0; i < row.size(); ++i)
            pixel[i] = row[(i + 1) % 4 * width + i / 4];
    }
    return planes == 4;
}

void dropAlpha(SystemImageSource::Picture &picture)
{
    size_t size = 0;
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
        if (i % 4 != 3)
            picture.pixels[size++] = picture.pixels[i];
    }
    picture.pixels.resize(size);
    picture.format.planes = 3;
}

} // namespace

bool PICTPicture::check(std::string_view header)
{
    return header.size() > pictVersionOffset && header.substr(pictVersionOffset).starts_with(pictVersion2);
}

SystemImageSource::Picture PICTPicture::picture(int, const ImageLoadFlags &, const std::stop_token &stop)
{
    ByteCursor file(m_file.bytes());
    file.take(pictVersionOffset - 8);
    const PICTRect inPoints = takePICTRect(file);
    file.take(pictVersion2.size());
    const bool tellsPixels = file.takeBigEndian(2) == 0xFFFE;
    file.take(10);
    const PICTRect inPixels = takePICTRect(file);
    file.take(4);
    const PICTRect frame = tellsPixels ? inPixels : inPoints;
    if (frame.width < 1 || frame.height < 1)
        throw unknownPICT();

    const uint64_t bytes = 4 * uint64_t(frame.width) * uint64_t(frame.height);
    holdMemory(m_file.stream(), bytes, stop);
    Picture picture;
    picture.fullSize = picture.size = {frame.width, frame.height};
    picture.format = {.planes = 4, .colorModel = ColorModel::RGB};
    picture.pixels.assign(bytes, 255);
    while (!stop.stop_requested()) {
        file.take((m_file.size() - file.left()) % 2);
        switch (PICTOpcode(file.takeBigEndian(2))) {
        case PICTOpcode::Nothing:
        case PICTOpcode::DefaultHighlight:
            break;
        case PICTOpcode::Clip:
            file.take(file.takeBigEndian(2) - 2);
            break;
        case PICTOpcode::ShortComment:
            file.take(2);
            break;
        case PICTOpcode::LongComment:
            file.take(2);
            file.take(file.takeBigEndian(2));
            break;
        case PICTOpcode::DirectBitsRect:
            picture.format.alpha |= readPixelMap(file, frame, picture.pixels);
            break;
        case PICTOpcode::EndOfPicture:
            if (!picture.format.alpha)
                dropAlpha(picture);
            return picture;
        default:
            throw unknownPICT();
        }
    }
    throw EndOfData();
}
