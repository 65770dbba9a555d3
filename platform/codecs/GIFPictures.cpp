#include "GIFPictures.h"

#include "claims.h"
#include "unpackLZW.h"

#include <algorithm>
#include <cstring>
#include <utility>

using namespace KXImageIO;

namespace {

std::span<const uint8_t> takeColorTable(ByteCursor &file, uint8_t flags)
{
    return file.take(flags & 0x80 ? 3 * (size_t(2) << (flags & 7)) : 0);
}

// Data come in blocks that begin with their length; an empty one ends them. So does the end of the file.
std::span<const uint8_t> takeSubBlock(ByteCursor &file)
{
    const size_t length = file.left() > 0 ? file.takeByte() : 0;
    return file.take(std::min(length, file.left()));
}

void skipSubBlocks(ByteCursor &file)
{
    while (!takeSubBlock(file).empty()) { }
}

// The rows of a picture in the order in which they are stored, as many as were.
std::vector<int> storedRows(int height, bool isInterlaced, size_t count)
{
    using Passes = std::vector<std::pair<int, int>>;
    std::vector<int> rows;
    for (const auto &[first, step] : isInterlaced ? Passes{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : Passes{{0, 1}}) {
        for (int y = first; y < height && rows.size() < count; y += step)
            rows.push_back(y);
    }
    return rows;
}

} // namespace

GIFPictures::GIFPictures(IOStream &stream)
    : m_file(stream)
{
    try {
        readParts(ByteCursor(m_file.bytes()));
    } catch (const EndOfData &) {
        // The frames before the damage count.
    }
    if (m_parts.empty())
        throw EndOfData();
    // Some programs leave the screen smaller than the picture.
    const KXRect &first = m_parts.front().region;
    m_size = {std::max(m_size.width, first.x + first.width), std::max(m_size.height, first.y + first.height)};
}

void GIFPictures::readParts(ByteCursor file)
{
    enum Introducer { Extension = 0x21, Descriptor = 0x2C, Trailer = 0x3B };
    constexpr uint8_t graphicControl = 0xF9;
    constexpr uint8_t application = 0xFF;

    file.take(6); // the signature
    m_size = {file.takeInt16(), file.takeInt16()};
    const Bytes screen = file.take(3);
    Part plain;
    plain.colors = takeColorTable(file, screen[0]);

    Part next = plain;
    for (int introducer; (introducer = file.takeByte()) != Trailer;) {
        if (introducer == Descriptor) {
            readPart(file, std::exchange(next, plain));
        } else if (introducer == Extension) {
            const uint8_t label = file.takeByte();
            const Bytes data = takeSubBlock(file);
            if (label == graphicControl && data.size() >= 4) {
                next.disposal = data[0] >> 2 & 7;
                next.hundredths = data[1] | data[2] << 8;
                next.transparentIndex = data[0] & 1 ? data[3] : -1;
            }
            if (label == application && std::ranges::equal(data, std::string_view("XMP DataXMP")))
                readXMP(file);
            else if (!data.empty())
                skipSubBlocks(file);
        }
    }
}

// The packet stands there as it is. Bytes behind it lead whoever takes it for blocks to its end.
void GIFPictures::readXMP(ByteCursor &file)
{
    constexpr size_t bytesBehind = 258;
    const Bytes rest = m_file.bytes().last(file.left());
    skipSubBlocks(file);
    const Bytes packet = rest.first(rest.size() - file.left());
    if (packet.size() > bytesBehind)
        m_xmp.assign(packet.begin(), packet.end() - bytesBehind);
}

void GIFPictures::readPart(ByteCursor &file, Part part)
{
    part.region = {file.takeInt16(), file.takeInt16(), file.takeInt16(), file.takeInt16()};
    const uint8_t flags = file.takeByte();
    part.isInterlaced = flags & 0x40;
    if (const Bytes own = takeColorTable(file, flags); !own.empty())
        part.colors = own;
    part.indexBits = file.takeByte();
    part.blocks = m_file.bytes().last(file.left());
    skipSubBlocks(file);
    if (!part.region.size().isEmpty())
        m_parts.push_back(part);
}

std::shared_ptr<Palette> GIFPictures::paletteOf(const Part &part)
{
    const auto palette = std::make_shared<Palette>(256);
    for (size_t i = 0; i < part.colors.size() / 3; ++i)
        (*palette)[i] = {part.colors[3 * i], part.colors[3 * i + 1], part.colors[3 * i + 2]};
    if (part.transparentIndex >= 0)
        (*palette)[size_t(part.transparentIndex)] = {0, 0, 0, 0};
    return palette;
}

std::vector<uint8_t> GIFPictures::indicesOf(const Part &part, const std::stop_token &stop)
{
    std::vector<uint8_t> codes;
    ByteCursor file(part.blocks);
    for (Bytes block; !(block = takeSubBlock(file)).empty();)
        codes.insert(codes.end(), block.begin(), block.end());
    auto indices = unpackLZW(codes, part.indexBits, size_t(part.region.size().area()), stop);
    if (indices.empty())
        throw EndOfData();
    return indices;
}

// Answers the picture with the part on it, and makes the canvas ready for the next one.
std::vector<uint8_t> GIFPictures::compose(const Part &part, Bytes indices)
{
    const KXRect &region = part.region;
    const auto visible = [&](int y) {
        const int count = region.y + y < m_size.height ? m_size.width - region.x : 0;
        return size_t(std::clamp(count, 0, region.width));
    };
    const auto offsetOf = [&](int y) { return (size_t(region.y + y) * m_size.width + region.x) * 4; };

    m_canvas.resize(size_t(m_size.area()) * 4);
    std::vector<uint8_t> before = part.disposal == Restore ? m_canvas : std::vector<uint8_t>();
    const auto palette = paletteOf(part);
    const size_t rows = (indices.size() + size_t(region.width) - 1) / size_t(region.width);
    for (const int y : storedRows(region.height, part.isInterlaced, rows)) {
        const Bytes row = indices.first(std::min(indices.size(), size_t(region.width)));
        indices = indices.subspan(row.size());
        size_t to = offsetOf(y);
        for (const uint8_t index : row.first(std::min(row.size(), visible(y)))) {
            if (index != part.transparentIndex)
                std::memcpy(&m_canvas[to], &(*palette)[index], 4);
            to += 4;
        }
    }
    if (part.disposal == Restore || &part == &m_parts.back())
        return std::exchange(m_canvas, std::move(before));
    std::vector<uint8_t> shown = m_canvas;
    for (int y = 0; part.disposal == Clear && y < region.height && visible(y) > 0; ++y)
        std::fill_n(&m_canvas[offsetOf(y)], visible(y) * 4, 0);
    return shown;
}

SystemImageSource::Picture GIFPictures::picture(
    int index, const ImageLoadFlags &flags, const std::stop_token &stop)
{
    const Part &part = m_parts.at(size_t(index));
    const bool needsCanvas = count() > 1 || part.region != KXRect(m_size) || part.isInterlaced;
    Picture picture{.fullSize = m_size, .size = m_size, .format = {.planes = 4, .alpha = true}};
    if (!needsCanvas)
        picture.format = {.planes = 1, .colorModel = ColorModel::Indexed, .palette = paletteOf(part)};
    // Browsers take the shortest delays for none.
    if (count() > 1)
        picture.delay = part.hundredths < 2 ? 0 : part.hundredths / 100.0;
    if (flags.headerOnly)
        return picture;

    const uint64_t bytes = uint64_t(part.region.size().area() + (needsCanvas ? m_size.area() * 8 : 0));
    m_file.stream().checkMemory(bytes);
    // A part may be far larger than the screen that shows it.
    m_pixelsOfParts += uint64_t(part.region.size().area());
    if (index > 1 && !mayHoldFrames(m_file.stream(), m_pixelsOfParts * 4))
        throw EndOfData("The file has more frames than it can hold");
    holdMemory(bytes, stop);
    picture.pixels = indicesOf(part, stop);
    if (needsCanvas)
        picture.pixels = compose(part, picture.pixels);
    return picture;
}
