#include "GIFImageSource.h"

#include "WholeFile.h"
#include "claims.h"
#include "unpackLZW.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace KXImageIO {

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

AnimationCanvas::Dispose disposeOf(int number)
{
    using enum AnimationCanvas::Dispose;
    return number == 2 ? Clear : number == 3 ? Restore : Keep;
}

} // namespace

void GIFImageSource::loadImageData()
{
    const WholeFile file(stream());
    m_file = file.bytes();
    try {
        readParts(ByteCursor(m_file));
    } catch (const EndOfData &) {
        // The frames before the damage count.
    }
    if (m_parts.empty())
        throw EndOfData();
    // Some programs leave the screen smaller than the picture.
    const KXRect &first = m_parts.front().region;
    m_size = {std::max(m_size.width, first.x + first.width), std::max(m_size.height, first.y + first.height)};

    if (m_parts.size() > 1)
        setAnimates(m_parts.size());
    if (m_parts.size() > 1 || first != KXRect(m_size) || m_parts.front().isInterlaced)
        loadAnimation();
    else
        loadPicture(m_parts.front());
}

void GIFImageSource::readParts(ByteCursor file)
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
                next.dispose = disposeOf(data[0] >> 2 & 7);
                const int hundredths = data[1] | data[2] << 8;
                next.delay = hundredths < 2 ? usualDelay : hundredths / 100.0;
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
void GIFImageSource::readXMP(ByteCursor &file)
{
    constexpr size_t bytesBehind = 258;
    const Bytes rest = m_file.last(file.left());
    skipSubBlocks(file);
    const Bytes packet = rest.first(rest.size() - file.left());
    if (packet.size() > bytesBehind)
        metadata().readXMPPacket(packet.first(packet.size() - bytesBehind));
}

void GIFImageSource::readPart(ByteCursor &file, Part part)
{
    part.region = {file.takeInt16(), file.takeInt16(), file.takeInt16(), file.takeInt16()};
    const uint8_t flags = file.takeByte();
    part.isInterlaced = flags & 0x40;
    if (const Bytes own = takeColorTable(file, flags); !own.empty())
        part.colors = own;
    part.indexBits = file.takeByte();
    part.blocks = m_file.last(file.left());
    skipSubBlocks(file);
    if (!part.region.size().isEmpty())
        m_parts.push_back(part);
}

std::shared_ptr<Palette> GIFImageSource::paletteOf(const Part &part)
{
    const auto palette = std::make_shared<Palette>(256);
    for (size_t i = 0; i < part.colors.size() / 3; ++i)
        (*palette)[i] = {part.colors[3 * i], part.colors[3 * i + 1], part.colors[3 * i + 2]};
    if (part.transparentIndex >= 0)
        (*palette)[size_t(part.transparentIndex)] = {0, 0, 0, 0};
    return palette;
}

void GIFImageSource::loadPicture(const Part &part)
{
    createFrame({.fullSize = m_size,
        .format = {.planes = 1, .colorModel = ColorModel::Indexed, .palette = paletteOf(part)}});
    setUTI("com.compuserve.gif");
    checkAborting();
    holdMemory(uint64_t(m_size.area()));
    const auto indices = indicesOf(part);
    const int rows = int(indices.size() / size_t(m_size.width));
    writer().writeLines(indices.data(), size_t(m_size.width), rows);
    if (rows < m_size.height)
        throw EndOfData();
}

void GIFImageSource::loadAnimation()
{
    AnimationCanvas canvas(m_size, 4);
    uint64_t hiddenPixels = 0;
    for (size_t i = 0; i < m_parts.size(); ++i) {
        const Part &part = m_parts[i];
        const KXRect visible = visibleRegion(part);
        createFrame({.fullSize = m_size,
            .format = {.planes = 4, .alpha = true},
            .changed = canvas.changedBy(visible)});
        setUTI("com.compuserve.gif");
        if (m_parts.size() > 1)
            setDelay(i, part.delay);
        checkAborting();

        // A part may be far larger than the screen that shows it.
        hiddenPixels += uint64_t(part.region.size().area() - visible.size().area());
        if (i > 1 && !mayHoldFrames(stream(), hiddenPixels * 4))
            throw EndOfData("The file has more frames than it can hold");
        holdMemory(uint64_t(part.region.size().area() + m_size.area() * 8));
        const auto indices = indicesOf(part);
        canvas.beginFrame(visible, part.dispose);
        draw(part, visible, indices, canvas);
        writeCanvas(canvas);
    }
}

// Empty for one that begins outside the picture.
KXRect GIFImageSource::visibleRegion(const Part &part) const
{
    const KXRect &region = part.region;
    const int width = std::clamp(m_size.width - region.x, 0, region.width);
    const int height = std::clamp(m_size.height - region.y, 0, region.height);
    return width > 0 && height > 0 ? KXRect(region.x, region.y, width, height) : KXRect();
}

std::vector<uint8_t> GIFImageSource::indicesOf(const Part &part) const
{
    std::vector<uint8_t> codes;
    ByteCursor file(part.blocks);
    for (Bytes block; !(block = takeSubBlock(file)).empty();)
        codes.insert(codes.end(), block.begin(), block.end());
    auto indices = unpackLZW(codes, part.indexBits, size_t(part.region.size().area()), stopToken());
    if (indices.empty())
        throw EndOfData();
    return indices;
}

// As far as there are indices.
void GIFImageSource::draw(const Part &part, const KXRect &visible, Bytes indices, AnimationCanvas &canvas)
{
    const auto palette = paletteOf(part);
    const size_t width = size_t(part.region.width);
    for (const int y :
        storedRows(part.region.height, part.isInterlaced, (indices.size() + width - 1) / width)) {
        const Bytes row = indices.first(std::min(indices.size(), width));
        indices = indices.subspan(row.size());
        if (y >= visible.height)
            continue;
        uint8_t *to = canvas.pixelAt(visible.x, visible.y + y);
        for (const uint8_t index : row.first(std::min(row.size(), size_t(visible.width)))) {
            if (index != part.transparentIndex)
                std::memcpy(to, &(*palette)[index], 4);
            to += 4;
        }
    }
}

} // namespace KXImageIO
