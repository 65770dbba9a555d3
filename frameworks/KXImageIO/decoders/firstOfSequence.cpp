#include "firstOfSequence.h"

#include "ByteCursor.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

using namespace KXImageIO;
using namespace std::string_literals;

namespace {

using Bytes = std::span<const uint8_t>;

// ---- Reading: a file is made of boxes, which have a length, a name and often boxes of their own.

std::optional<Bytes> findBox(Bytes boxes, std::string_view name)
{
    for (ByteCursor rest(boxes); rest.left() >= 8;) {
        const uint64_t length = rest.takeBigEndian(4);
        const bool isFound = std::ranges::equal(rest.take(4), name);
        constexpr uint64_t toTheEnd = 0;
        constexpr uint64_t isLong = 1;
        const uint64_t header = length == isLong ? 16 : 8;
        const uint64_t whole = length == isLong ? rest.takeBigEndian(8) : length;
        if (whole < header && whole != toTheEnd)
            throw EndOfData();
        const Bytes content = rest.take(whole == toTheEnd ? rest.left() : whole - header);
        if (isFound)
            return content;
    }
    return {};
}

Bytes box(Bytes boxes, std::initializer_list<std::string_view> way)
{
    for (const std::string_view name : way) {
        const auto found = findBox(boxes, name);
        if (!found)
            throw EndOfData();
        boxes = *found;
    }
    return boxes;
}

uint64_t numberAt(Bytes bytes, size_t offset, int length)
{
    ByteCursor cursor(bytes);
    cursor.take(offset);
    return cursor.takeBigEndian(length);
}

Bytes firstSample(Bytes file, Bytes table)
{
    const Bytes sizes = box(table, {"stsz"});
    const uint64_t sizeOfAll = numberAt(sizes, 4, 4);
    const uint64_t size = sizeOfAll ? sizeOfAll : numberAt(sizes, 12, 4);
    const auto places = findBox(table, "stco");
    const uint64_t place = places ? numberAt(*places, 8, 4) : numberAt(box(table, {"co64"}), 8, 8);
    ByteCursor sample(file);
    sample.take(place);
    return sample.take(size);
}

// ---- Writing

std::string text(Bytes bytes)
{
    return {bytes.begin(), bytes.end()};
}

std::string number(uint64_t value, int length)
{
    return length == 0 ? std::string() : number(value >> 8, length - 1) + char(value);
}

std::string made(std::string_view name, const std::string &content)
{
    return number(content.size() + 8, 4).append(name) + content;
}

// With a version and flags.
std::string madeFull(std::string_view name, const std::string &content, int version = 0)
{
    return made(name, number(uint64_t(version) << 24, 4) + content);
}

} // namespace

std::vector<uint8_t> firstOfSequence(Bytes file)
{
    if (findBox(file, "meta") || !findBox(file, "moov"))
        return {};
    const Bytes table = box(file, {"moov", "trak", "mdia", "minf", "stbl"});
    ByteCursor description(box(table, {"stsd"}));
    description.take(12);
    const std::string codec = text(description.take(4));
    const Bytes visual = description.take(78);
    const bool isAV1 = codec == "av01";
    const std::string settings = isAV1 ? "av1C" : "hvcC";
    const std::string sample = text(firstSample(file, table));

    const std::string type = made("ftyp", "heic\0\0\0\0mif1heic"s);
    const std::string size = number(numberAt(visual, 24, 2), 4) + number(numberAt(visual, 26, 2), 4);
    const std::string properties = made("ipco",
        made(settings, text(box(description.take(description.left()), {settings}))) + madeFull("ispe", size));
    const std::string one = number(1, 2); // the picture's number, and how many there are
    const std::string meta = madeFull("meta",
        madeFull("hdlr", number(0, 4) + "pict" + std::string(13, '\0')) + madeFull("pitm", one)
            + madeFull("iloc",
                "\x44\0"s + one + one + number(0, 2) + one + number(type.size() + 8, 4)
                    + number(sample.size(), 4))
            + madeFull(
                "iinf", one + madeFull("infe", one + number(0, 2) + (isAV1 ? "av01" : "hvc1") + '\0', 2))
            + made("iprp", properties + madeFull("ipma", number(1, 4) + one + "\2\x81\2")));
    const std::string still = type + made("mdat", sample) + meta;
    return {still.begin(), still.end()};
}
