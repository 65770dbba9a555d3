#pragma once

#include "Metadata.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace KXImageIO {

// What a camera's maker adds to the metadata. A picture has up to some hundred of these tags, and few are
// ever looked at: they stay packed until somebody asks, and their texts are made when the first one is read.
class Makernotes : public std::enable_shared_from_this<Makernotes> {
public:
    // Tags in encoded form. Those of other models help to word the texts (a lens by its focal length).
    Makernotes(int directory, std::vector<uint8_t> encodedTags);

    int directory() const { return m_directory; }
    const std::vector<uint8_t> &encodedTags() const { return m_encodedTags; }

    std::vector<Metadata::TagPtr> tags() const;
    std::string text(const Tag &tag) const;

private:
    int m_directory;
    std::vector<uint8_t> m_encodedTags;
    mutable std::once_flag m_worded;
    mutable std::map<const TagInfo *, std::string> m_texts;
};

} // namespace KXImageIO
