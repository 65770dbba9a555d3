/*
 * Reads a tag's stored bytes as numbers or text and builds new tags from plain values. integer and
 * real split the types between them and hand each other the rest, so a type must be settled in one
 * of the two. valueText passes the tag to its maker notes, to the formatter of its library row or
 * to plainText. Built tags carry no library row.
 */
#include "Tag.h"

#include "Makernotes.h"
#include "Number.h"
#include "TagLib.h"
#include "TagText.h"

#include <cmath>

namespace KXImageIO {

static int64_t whole(double value)
{
    // The cast is undefined for values beyond int64_t, so 9e18, just under 2^63, is the limit; NaN
    // fails the comparison too and gives 0.
    return std::abs(value) < 9e18 ? static_cast<int64_t>(value) : 0;
}

int64_t Tag::integer(size_t i) const
{
    switch (type) {
    case TagType::Short:
        return element<uint16_t>(i);
    case TagType::SShort:
        return element<int16_t>(i);
    case TagType::Long:
        return element<uint32_t>(i);
    case TagType::SLong:
        return element<int32_t>(i);
    case TagType::SByte:
        return element<int8_t>(i);
    case TagType::Rational:
    case TagType::SRational:
    case TagType::Float:
    case TagType::Double:
        return whole(real(i));
    default:
        return element<uint8_t>(i);
    }
}

double Tag::real(size_t i) const
{
    switch (type) {
    case TagType::Rational:
    case TagType::SRational:
        return Number(*this, i).real();
    case TagType::Float:
        return element<float>(i);
    case TagType::Double:
        return element<double>(i);
    default:
        return static_cast<double>(integer(i));
    }
}

std::string Tag::text() const
{
    std::string_view bytes(reinterpret_cast<const char *>(data.data()), data.size());
    // Without a zero, find gives npos and substr takes all the bytes.
    return toUTF8(bytes.substr(0, bytes.find('\0')));
}

std::string_view Tag::name() const
{
    return info ? info->name : std::string_view();
}

std::string_view Tag::description() const
{
    return info ? info->title : std::string_view();
}

std::string Tag::valueText() const
{
    if (makernotes)
        return makernotes->text(*this);
    // With no elements integer() would give 0, which a formatter such as oneOf could show as a
    // real choice.
    if (count == 0)
        return {};
    return info && info->text ? info->text(*this) : plainText(*this);
}

bool Tag::operator==(const Tag &other) const
{
    // yields and makernotes don't count, so equal tags may still differ in their text.
    return number == other.number && parent == other.parent && type == other.type && count == other.count
        && data == other.data && info == other.info;
}

static std::shared_ptr<Tag> build(
    uint16_t number, TagType type, uint32_t count, const void *data, size_t size)
{
    auto tag = std::make_shared<Tag>();
    tag->number = number;
    tag->type = type;
    tag->count = count;
    auto bytes = static_cast<const uint8_t *>(data);
    tag->data.assign(bytes, bytes + size);
    return tag;
}

std::shared_ptr<Tag> Tag::buildTag16(uint16_t number, uint16_t value, bool isSigned)
{
    return build(number, isSigned ? TagType::SShort : TagType::Short, 1, &value, sizeof value);
}

std::shared_ptr<Tag> Tag::buildTag32(uint16_t number, uint32_t value, bool isSigned)
{
    return build(number, isSigned ? TagType::SLong : TagType::Long, 1, &value, sizeof value);
}

std::shared_ptr<Tag> Tag::buildTagString(uint16_t number, std::string_view text)
{
    std::string terminated(text);
    // The closing zero counts as an element: "abc" gives a count of 4.
    auto size = static_cast<uint32_t>(terminated.size() + 1);
    return build(number, TagType::Ascii, size, terminated.c_str(), size);
}

std::shared_ptr<Tag> Tag::buildTagComment(std::string_view text)
{
    constexpr uint16_t userComment = 37510;
    std::string lines;
    for (size_t i = 0; i < text.size(); ++i) {
        // "a\r\nb\rc" becomes "a\nb\nc": a return before a line feed is dropped, any other turns
        // into one.
        if (text[i] != '\r')
            lines += text[i];
        else if (i + 1 == text.size() || text[i + 1] != '\n')
            lines += '\n';
    }
    return buildTagString(userComment, lines);
}

} // namespace KXImageIO
