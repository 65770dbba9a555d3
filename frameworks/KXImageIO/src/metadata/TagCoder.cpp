/*
 * Packs tags into one run of bytes and unpacks them again. encode appends a fixed header and the
 * tag's data; check and decode both walk the run with next, which throws when a header or its data
 * is cut short. The library row travels as group index and number, so bytes must be read with the
 * same order of groups. yields and makernotes aren't kept.
 */
#include "TagCoder.h"

#include "TagLib.h"

#include <cstring>
#include <stdexcept>

namespace KXImageIO {

// Copied as raw memory: the fields fill 16 bytes without padding, which a new or reordered field
// could bring in.
struct TagHeader {
    uint8_t model;
    uint8_t group; // index in the tag library, for the groups that share a model
    uint16_t number;
    uint16_t parent;
    uint16_t type;
    uint32_t count;
    uint32_t size;
};
constexpr uint8_t noGroup = 255;

static uint8_t groupIndex(const Tag &tag)
{
    // The subtraction needs a group that lies in the library's own vector; indices must stay below
    // 255.
    return tag.info ? static_cast<uint8_t>(tag.info->group - TagLib::instance().groups().data()) : noGroup;
}

static const TagInfo *infoOf(const TagHeader &header)
{
    const auto &groups = TagLib::instance().groups();
    // noGroup lies past the last group, so such tags again get no row.
    return header.group < groups.size() ? groups[header.group].find(header.number) : nullptr;
}

void encode(std::vector<uint8_t> &bytes, Metadata::Model model, const Tag &tag)
{
    TagHeader header{static_cast<uint8_t>(model), groupIndex(tag), tag.number, tag.parent,
        static_cast<uint16_t>(tag.type), tag.count, static_cast<uint32_t>(tag.data.size())};
    auto start = reinterpret_cast<const uint8_t *>(&header);
    bytes.insert(bytes.end(), start, start + sizeof header);
    bytes.insert(bytes.end(), tag.data.begin(), tag.data.end());
}

// Takes the next tag's header and data off the bytes.
static std::pair<TagHeader, Metadata::Bytes> next(Metadata::Bytes &bytes)
{
    TagHeader header;
    if (bytes.size() < sizeof header)
        throw std::runtime_error("Damaged tags");
    std::memcpy(&header, bytes.data(), sizeof header);
    bytes = bytes.subspan(sizeof header);
    // Must come before first(), which may not be asked for more than is left.
    if (bytes.size() < header.size)
        throw std::runtime_error("Damaged tags");
    Metadata::Bytes data = bytes.first(header.size);
    bytes = bytes.subspan(header.size);
    return {header, data};
}

void check(Metadata::Bytes bytes)
{
    while (!bytes.empty())
        next(bytes);
}

std::vector<ModelTag> decode(Metadata::Bytes bytes)
{
    std::vector<ModelTag> tags;
    while (!bytes.empty()) {
        auto [header, data] = next(bytes);
        auto tag = std::make_shared<Tag>();
        tag->number = header.number;
        tag->parent = header.parent;
        tag->type = static_cast<TagType>(header.type);
        tag->count = header.count;
        tag->data.assign(data.begin(), data.end());
        tag->info = infoOf(header);
        tags.push_back({static_cast<Metadata::Model>(header.model), std::move(tag)});
    }
    return tags;
}

} // namespace KXImageIO
