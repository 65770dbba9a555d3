#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace KXImageIO {

enum class TagType : uint32_t {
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

// One entry of a picture's metadata. Its numbers are stored in the order of this machine.
struct Tag {
    uint16_t number = 0;
    uint16_t parent = 0; // the maker-note record that holds it
    TagType type = TagType::Undefined;
    uint32_t count = 0;
    std::vector<uint8_t> data;
    const TagInfo *info = nullptr; // names it; none for a tag that the library doesn't list
    std::string valueText; // as a reader sees it

    // Element i as a number; 0 when there is none.
    int64_t integer(size_t i = 0) const;
    double real(size_t i = 0) const;
    // The characters up to the first zero.
    std::string text() const;

    static std::shared_ptr<Tag> buildTag16(uint16_t number, uint16_t value, bool isSigned = false);
    static std::shared_ptr<Tag> buildTag32(uint16_t number, uint32_t value, bool isSigned = false);
    static std::shared_ptr<Tag> buildTagString(uint16_t number, std::string_view text);
    // A user comment, whatever line ends it has.
    static std::shared_ptr<Tag> buildTagComment(std::string_view text);
};

} // namespace KXImageIO
