#pragma once

#include "Metadata.h"

#include <string>
#include <string_view>
#include <vector>

namespace KXImageIO {

struct TagGroup;

// One tag that the library knows.
struct TagInfo {
    const TagGroup *group;
    uint16_t number;
    std::string_view name;
    std::string_view title; // for readers; may be empty
    std::string (*text)(const Tag &) = nullptr; // how its value reads; none: as it stands
};

// Tags that share a place in the file and a prefix of their keys.
struct TagGroup {
    std::string_view name; // in dotted keys
    Metadata::Model model;
    uint16_t parent; // of a maker-note record's tags
    int makernoteDirectory;
    std::vector<TagInfo> tags; // by number

    const TagInfo *find(uint16_t number) const;
    const TagInfo *find(std::string_view tagName) const;
};

// Names and titles of all tags. Those of maker notes come from exiv2, whose groups keep their names.
class TagLib {
public:
    static const TagLib &instance();

    const std::vector<TagGroup> &groups() const { return m_groups; }
    const TagGroup *group(std::string_view name) const;
    const TagGroup *group(Metadata::Model model) const; // none for maker notes
    const TagInfo *getTagInfo(Metadata::Model model, uint16_t number) const;

private:
    TagLib();

    std::vector<TagGroup> m_groups;
};

} // namespace KXImageIO
