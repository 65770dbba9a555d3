#include "PICTPicture.h"

#include "PICTPixelMap.h"
#include "claims.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

using namespace KXImageIO;
using namespace std::string_view_literals;

namespace {

enum PICTCommand {
    BitsRect = 0x90,
    BitsRegion = 0x91,
    PackedBitsRect = 0x98,
    PackedBitsRegion = 0x99,
    DirectRect = 0x9A,
    DirectRegion = 0x9B,
    EndOfDrawing = 0xFF,
    CompressedMovie = 0x8200,
};

// Files have 512 bytes of their program's before the drawing; those from a clipboard don't.
std::optional<size_t> startOfDrawing(std::string_view file)
{
    constexpr auto version = "\0\x11\x02\xFF\x0C\0"sv;
    constexpr size_t sizeAndFrame = 10;
    for (const size_t start : {512, 0}) {
        if (file.size() > start + sizeAndFrame && file.substr(start + sizeAndFrame).starts_with(version))
            return start;
    }
    return {};
}

void skipRegion(ByteCursor &file)
{
    file.take(std::max<size_t>(file.takeBigEndian(2), 2) - 2);
}

// What follows the commands up to each of these: so many bytes, then perhaps a length and as many more.
struct Operands {
    int last;
    size_t bytes;
    int lengthBytes = 0;
};
constexpr int region = -1; // in place of a length: one of two bytes that counts itself
// clang-format off
constexpr Operands operandTable[] = {
    {0x00, 0}, {0x01, 0, region}, {0x02, 8}, {0x03, 2}, {0x04, 1}, {0x05, 2}, {0x07, 4}, {0x08, 2},
    {0x0A, 8}, {0x0C, 4}, {0x0D, 2}, {0x0F, 4}, {0x10, 8}, {0x11, 2}, {0x14, 10}, {0x16, 2},
    {0x19, 0}, {0x1B, 6}, {0x1C, 0}, {0x1D, 6}, {0x1E, 0}, {0x1F, 6}, {0x20, 8}, {0x21, 4},
    {0x22, 6}, {0x23, 2}, {0x27, 0, 2}, {0x28, 4, 1}, {0x2A, 1, 1}, {0x2B, 2, 1}, {0x2F, 0, 2},
    {0x37, 8}, {0x3F, 0}, {0x47, 8}, {0x4F, 0}, {0x57, 8}, {0x5F, 0}, {0x67, 12}, {0x6F, 4},
    {0x77, 0, region}, {0x7F, 0}, {0x87, 0, region}, {0x8F, 0}, {0x9F, 0, 2}, {0xA0, 2}, {0xA1, 2, 2},
    {0xAF, 0, 2}, {0xCF, 0}, {0xFE, 0, 4}, {0x7FFF, 0}, {0x80FF, 0}, {0xFFFF, 0, 4},
};
// clang-format on

void skipOperands(ByteCursor &file, int command)
{
    constexpr int firstPattern = 0x12;
    constexpr int lastPattern = 0x14;
    const Operands &operands = *std::ranges::lower_bound(operandTable, command, {}, &Operands::last);
    // Commands of this range tell their number of words themselves.
    ByteCursor fixed(file.take(operands.last == 0x7FFF ? size_t(command >> 8) * 2 : operands.bytes));
    if (operands.lengthBytes == region)
        skipRegion(file);
    else
        file.take(file.takeBigEndian(operands.lengthBytes));

    if (command < firstPattern || command > lastPattern)
        return;
    constexpr uint64_t ofOneColor = 2;
    if (fixed.takeBigEndian(2) == ofOneColor) {
        file.take(6);
        return;
    }
    PICTPixelMap pattern(file, false, true);
    constexpr int64_t largestPattern = 256 * 256;
    if (pattern.bounds().size().area() > largestPattern)
        throw EndOfData("Damaged PICT picture");
    for (int y = 0; y < pattern.bounds().height; ++y)
        pattern.takeRow(file);
}

// Answers the drawing's frame, in the coordinates of its commands.
KXRect takeHeader(ByteCursor &file)
{
    constexpr uint64_t extended = 0xFFFE;
    file.take(2); // the lower bits of the size
    const KXRect frame = takePICTRect(file);
    file.take(6); // the version, and the command of the header
    ByteCursor header(file.take(24));
    if (header.takeBigEndian(2) != extended)
        return frame;
    header.take(10); // resolutions
    return takePICTRect(header);
}

class Paper {
public:
    Paper(const KXRect &frame, const IOStream &stream, const std::stop_token &stop)
        : m_frame(frame)
        , m_stream(stream)
        , m_stop(stop)
        , m_pixels(size_t(frame.size().area()) * 4, 255)
    {
    }

    void drawAll(ByteCursor file)
    {
        for (const size_t parity = file.left() % 2; !m_stop.stop_requested();) {
            const int command = int(file.takeBigEndian(2));
            if (command == EndOfDrawing)
                return;
            // What follows is only a note that its decoder is missing.
            if (command == CompressedMovie)
                throw std::runtime_error("A PICT picture of unknown compression");
            if (command == BitsRect || command == BitsRegion
                || (command >= PackedBitsRect && command <= DirectRegion))
                drawPixelMap(file, command);
            else
                skipOperands(file, command);
            file.take(file.left() % 2 != parity); // commands stand at even places
        }
    }

    bool isBlank() const { return m_isBlank; }

    // Many programs write a fourth component and leave it zero.
    std::vector<uint8_t> takePixels()
    {
        for (size_t i = 3; !m_usesAlpha && i < m_pixels.size(); i += 4)
            m_pixels[i] = 255;
        return std::move(m_pixels);
    }

private:
    void drawPixelMap(ByteCursor &file, int command)
    {
        const bool isDirect = command >= DirectRect;
        file.take(isDirect ? 4 : 0); // an address
        PICTPixelMap map(file, isDirect, command >= PackedBitsRect);
        const KXRect from = takePICTRect(file);
        const KXRect to = takePICTRect(file);
        file.take(2); // the mode
        if (command % 2 == 1)
            skipRegion(file);
        if (from.size().isEmpty() || to.size().isEmpty())
            throw EndOfData("Damaged PICT picture");
        // Small maps may be stretched over the paper again and again.
        m_work += uint64_t(map.bounds().size().area() + to.size().area());
        m_stream.checkMemory(m_work * 4);

        int y = 0; // the next row of the target
        for (int row = 0; row < map.bounds().height && !m_stop.stop_requested(); ++row) {
            const std::span<const Color> colors = map.takeRow(file);
            for (; y < to.height && from.y + int64_t(y) * from.height / to.height <= map.bounds().y + row;
                 ++y)
                drawRow(colors, from.x - map.bounds().x, from.width, {to.x, to.y + y, to.width, 1});
        }
    }

    // Stretches so many colours from the first one on over the target.
    void drawRow(std::span<const Color> colors, int first, int count, const KXRect &target)
    {
        const int y = target.y - m_frame.y;
        const int left = target.x - m_frame.x;
        if (y < 0 || y >= m_frame.height)
            return;
        for (int x = std::max(left, 0); x < std::min(left + target.width, m_frame.width); ++x) {
            const auto column = size_t(first + int64_t(x - left) * count / target.width);
            if (column >= colors.size())
                continue;
            std::memcpy(&m_pixels[(size_t(y) * m_frame.width + x) * 4], &colors[column], 4);
            m_usesAlpha |= colors[column].alpha != 0;
            m_isBlank = false;
        }
    }

    const KXRect m_frame;
    const IOStream &m_stream;
    const std::stop_token &m_stop;
    std::vector<uint8_t> m_pixels;
    uint64_t m_work = 0; // pixels read and drawn
    bool m_isBlank = true;
    bool m_usesAlpha = false;
};

} // namespace

bool PICTPicture::check(std::string_view header)
{
    return startOfDrawing(header).has_value();
}

PICTPicture::PICTPicture(IOStream &stream)
    : m_file(stream)
{
}

SystemImageSource::Picture PICTPicture::picture(int, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    ByteCursor file(m_file.bytes());
    file.take(startOfDrawing({reinterpret_cast<const char *>(m_file.data()), m_file.size()}).value());
    const KXRect frame = takeHeader(file);
    if (frame.size().isEmpty())
        throw std::runtime_error("Damaged PICT picture");
    checkPixels(m_file.stream(), uint64_t(frame.width), uint64_t(frame.height));
    Picture picture{.fullSize = frame.size(), .size = frame.size(), .format = {.planes = 4, .alpha = true}};
    if (flags.headerOnly)
        return picture;

    holdMemory(uint64_t(frame.size().area()) * 4, stop);
    Paper paper(frame, m_file.stream(), stop);
    try {
        paper.drawAll(file);
    } catch (const EndOfData &) {
        // What came before the damage counts.
    }
    if (paper.isBlank())
        throw std::runtime_error("The PICT drawing holds no pixels");
    picture.pixels = paper.takePixels();
    return picture;
}
