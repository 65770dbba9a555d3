#include "TagText.h"

#include "Number.h"
#include "Tag.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace KXImageIO {

// Numbers read the same whatever the user's locale says.
static std::string numberText(double value, std::chars_format format, int precision)
{
    std::array<char, 400> buffer;
    auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, format, precision).ptr;
    return {buffer.data(), end};
}

static std::string decimals(double value, int places)
{
    return numberText(value, std::chars_format::fixed, places);
}

static std::string shortest(double value)
{
    return numberText(value, std::chars_format::general, 10);
}

static std::string elementText(const Tag &tag, size_t i)
{
    switch (tag.type) {
    case TagType::Rational:
    case TagType::SRational:
    case TagType::Float:
    case TagType::Double:
        return shortest(tag.real(i));
    default:
        return std::to_string(tag.integer(i));
    }
}

std::string withoutTrailingBlanks(std::string text)
{
    text.erase(text.find_last_not_of(" \t\r\n") + 1);
    return text;
}

std::string inSmallLetters(std::string text)
{
    for (char &c : text)
        c = c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c;
    return text;
}

std::string plainText(const Tag &tag)
{
    if (tag.type == TagType::Ascii)
        return withoutTrailingBlanks(tag.text());
    constexpr uint32_t readable = 64; // more numbers tell a reader nothing
    std::string text;
    for (uint32_t i = 0; i < std::min(tag.count, readable); ++i)
        text.append(i ? " " : "").append(elementText(tag, i));
    return tag.count > readable ? text + " …" : text;
}

static std::string secondsText(double seconds)
{
    if (seconds > 0 && seconds < 0.25001)
        return "1/" + decimals(std::floor(0.5 + 1 / seconds), 0);
    return shortest(std::round(seconds * 10) / 10);
}

std::string exposureTimeText(const Tag &tag)
{
    return secondsText(tag.real());
}

std::string shutterSpeedText(const Tag &tag)
{
    return secondsText(std::exp2(-tag.real()));
}

std::string fNumberText(const Tag &tag)
{
    double value = tag.real();
    return decimals(value, value > 0 && value < 1 ? 2 : 1);
}

std::string apertureText(const Tag &tag)
{
    return decimals(std::exp2(tag.real() / 2), 1);
}

// Cameras set it in whole steps, halves and thirds; most write a rounded decimal.
std::string exposureBiasText(const Tag &tag)
{
    double value = tag.real();
    if (value == 0)
        return "0";
    std::string sign = value > 0 ? "+" : "-";
    for (const auto &[parts, suffix] : {std::pair(1, ""), {2, "/2"}, {3, "/3"}}) {
        double steps = std::abs(value) * parts;
        double nearest = std::round(steps);
        if (nearest > 0 && std::abs(steps - nearest) < 0.02)
            return sign + decimals(nearest, 0) + suffix;
    }
    return sign + numberText(std::abs(value), std::chars_format::general, 3);
}

std::string millimetresText(const Tag &tag)
{
    return shortest(std::round(tag.real() * 10) / 10) + " mm";
}

std::string metresText(const Tag &tag)
{
    return shortest(tag.real()) + " m";
}

std::string degreesText(const Tag &tag)
{
    double degrees = tag.real(0) + tag.real(1) / 60 + tag.real(2) / 3600;
    // Rounded first, so that no 60 seconds appear.
    double hundredths = std::round(degrees * 360'000);
    double minutes = std::floor(hundredths / 6000);
    return decimals(std::floor(minutes / 60), 0) + "° " + decimals(std::fmod(minutes, 60), 0) + "' "
        + decimals(std::fmod(hundredths, 6000) / 100, 2) + "\"";
}

static std::string twoDigits(std::string text)
{
    bool oneDigit = std::min(text.find('.'), text.size()) < 2;
    return oneDigit ? "0" + text : text;
}

std::string timeOfDayText(const Tag &tag)
{
    return twoDigits(shortest(tag.real(0))) + ":" + twoDigits(shortest(tag.real(1))) + ":"
        + twoDigits(shortest(tag.real(2)));
}

std::string versionText(const Tag &tag)
{
    return tag.text();
}

std::string gpsVersionText(const Tag &tag)
{
    std::string text = plainText(tag);
    std::replace(text.begin(), text.end(), ' ', '.');
    return text;
}

std::string componentsText(const Tag &tag)
{
    constexpr std::array<std::string_view, 7> names{"-", "Y", "Cb", "Cr", "R", "G", "B"};
    std::string text;
    for (uint8_t component : tag.data) {
        if (component >= names.size())
            return plainText(tag);
        text.append(text.empty() ? "" : ", ").append(names[component]);
    }
    return text;
}

// Columns and rows as two 16-bit numbers, whose order some cameras mix up, then the colours.
std::string cfaPatternText(const Tag &tag)
{
    constexpr std::array<std::string_view, 7> colors{
        "Red", "Green", "Blue", "Cyan", "Magenta", "Yellow", "White"};
    auto size = [&tag](size_t i) { return tag.data[i] ? tag.data[i] : tag.data[i + 1]; };
    if (tag.data.size() < 5 || size(0) == 0 || tag.data.size() != 4u + size(0) * size(2))
        return plainText(tag);
    std::string text;
    for (size_t i = 4; i < tag.data.size(); ++i) {
        size_t column = (i - 4) % size(0);
        text.append(column ? "," : "[").append(tag.data[i] < colors.size() ? colors[tag.data[i]] : "?");
        text.append(column + 1 == size(0) ? "]" : "");
    }
    return text;
}

static std::string encoded(char32_t character)
{
    if (character < 0x80)
        return {char(character)};
    if (character < 0x800)
        return {char(0xc0 | character >> 6), char(0x80 | (character & 0x3f))};
    if (character < 0x10000) {
        return {char(0xe0 | character >> 12), char(0x80 | (character >> 6 & 0x3f)),
            char(0x80 | (character & 0x3f))};
    }
    return {char(0xf0 | character >> 18), char(0x80 | (character >> 12 & 0x3f)),
        char(0x80 | (character >> 6 & 0x3f)), char(0x80 | (character & 0x3f))};
}

std::string utf16Text(const Tag &tag)
{
    std::string text;
    for (size_t i = 0; char32_t unit = tag.element<uint16_t>(i); ++i) {
        char32_t next = tag.element<uint16_t>(i + 1);
        if (unit >= 0xd800 && unit < 0xdc00 && next >= 0xdc00 && next < 0xe000) {
            unit = 0x10000 + ((unit - 0xd800) << 10) + (next - 0xdc00);
            ++i;
        }
        text += encoded(unit >= 0xd800 && unit < 0xe000 ? U'\ufffd' : unit);
    }
    return text;
}

std::string commentText(const Tag &tag)
{
    if (tag.type == TagType::Ascii || tag.data.size() < 8)
        return plainText(tag);
    std::string_view bytes(reinterpret_cast<const char *>(tag.data.data()) + 8, tag.data.size() - 8);
    return withoutTrailingBlanks(toUTF8(bytes.substr(0, bytes.find('\0'))));
}

// The length of the UTF-8 character at the start; 0 when there is none.
static size_t utf8Length(std::string_view bytes)
{
    auto first = static_cast<uint8_t>(bytes[0]);
    size_t length = first < 0x80 ? 1
        : first < 0xc2           ? 0
        : first < 0xe0           ? 2
        : first < 0xf0           ? 3
        : first < 0xf5           ? 4
                                 : 0;
    if (length > bytes.size())
        return 0;
    auto isFollower = [](char c) { return (c & 0xc0) == 0x80; };
    return std::all_of(bytes.begin() + 1, bytes.begin() + std::max<size_t>(length, 1), isFollower) ? length
                                                                                                   : 0;
}

static bool isUTF8(std::string_view bytes)
{
    while (!bytes.empty()) {
        size_t length = utf8Length(bytes);
        if (length == 0)
            return false;
        bytes.remove_prefix(length);
    }
    return true;
}

std::string toUTF8(std::string_view bytes)
{
    if (isUTF8(bytes))
        return std::string(bytes);
    constexpr std::u32string_view from128 = U"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ";
    std::string text;
    for (char c : bytes) {
        auto byte = static_cast<uint8_t>(c);
        text += encoded(byte >= 0x80 && byte < 0xa0 ? from128[byte - 0x80] : char32_t(byte));
    }
    return text;
}

} // namespace KXImageIO
