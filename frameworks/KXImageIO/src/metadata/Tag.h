#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace KXImageIO {

enum class TagType : uint16_t {
    Byte = 1,
    Ascii = 2,
    Short = 3,
    Long = 4,
    Rational = 5,
    SByte = 6,
    Undefined = 7,
    SShort = 8,
    SLong = 9,
    SRational = 10,
    Float = 11,
    Double = 12,
};

struct TagInfo; // a row of the tag library
class Makernotes;

// One entry of a picture's metadata. Its numbers are stored in the order of this machine.
struct Tag {
    uint16_t number = 0;
    uint16_t parent = 0; // the maker-note record that holds it
    TagType type = TagType::Undefined;
    bool yields = false; // to any other that tells the same, whichever comes first
    uint32_t count = 0;
    std::vector<uint8_t> data;
    const TagInfo *info = nullptr; // names it; none for a tag that the library doesn't list
    std::shared_ptr<const Makernotes> makernotes; // those it belongs to, which know its text

    // Element i as a number; 0 when there is none.
    int64_t integer(size_t i = 0) const;
    double real(size_t i = 0) const;
    // The characters up to the first zero, as UTF-8.
    std::string text() const;

    std::string_view name() const;
    // What the tag is called in front of a reader; empty when the library doesn't say.
    std::string_view description() const;
    // What a reader sees as its value: "1/125", "Center-weighted average". For a user comment that is the
    // comment itself, for keywords all of them with commas between.
    std::string valueText() const;

    // Element i of the data taken as a row of T.
    template <typename T> T element(size_t i) const
    {
        T value{};
        if (i < data.size() / sizeof(T))
            std::memcpy(&value, data.data() + i * sizeof(T), sizeof(T));
        return value;
    }

    // Whether both say the same.
    bool operator==(const Tag &other) const;

    static std::shared_ptr<Tag> buildTag16(uint16_t number, uint16_t value, bool isSigned = false);
    static std::shared_ptr<Tag> buildTag32(uint16_t number, uint32_t value, bool isSigned = false);
    static std::shared_ptr<Tag> buildTagString(uint16_t number, std::string_view text);
    // A user comment, whatever line ends it has.
    static std::shared_ptr<Tag> buildTagComment(std::string_view text);
};

} // namespace KXImageIO
