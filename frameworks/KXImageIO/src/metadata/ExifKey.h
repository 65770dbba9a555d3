#pragma once

#include "Metadata.h"

#include <string>
#include <string_view>

namespace KXImageIO {

struct TagInfo;

// A dotted key of "Exif", a group and the name of a tag: "Exif.GPS.GPSLatitude". Throws for a group that
// doesn't exist; a key whose name isn't in its group is invalid and finds nothing.
class ExifKey {
public:
    explicit ExifKey(std::string_view key);
    // The key of a tag; invalid when the library doesn't list it.
    explicit ExifKey(const Tag &tag)
        : m_info(tag.info)
    {
    }

    bool isValid() const { return m_info; }
    Metadata::Model model() const;
    uint16_t number() const;
    uint16_t parent() const;

    std::string text() const; // empty for an invalid key
    // What the tag is called in front of a reader; empty when the library doesn't say.
    std::string_view description() const;

private:
    const TagInfo *m_info = nullptr;
};

} // namespace KXImageIO
