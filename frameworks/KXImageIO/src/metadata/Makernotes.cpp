#include "Makernotes.h"

#include "Exiv2Reader.h"
#include "TagCoder.h"

namespace KXImageIO {

Makernotes::Makernotes(int directory, std::vector<uint8_t> encodedTags)
    : m_directory(directory)
    , m_encodedTags(std::move(encodedTags))
{
}

std::vector<Metadata::TagPtr> Makernotes::tags() const
{
    std::vector<Metadata::TagPtr> tags;
    for (ModelTag &entry : decode(m_encodedTags)) {
        if (entry.model != Metadata::Makernote)
            continue;
        entry.tag->makernotes = shared_from_this();
        tags.push_back(std::move(entry.tag));
    }
    return tags;
}

std::string Makernotes::text(const Tag &tag) const
{
    std::call_once(m_worded, [this] { m_texts = makernoteTexts(decode(m_encodedTags)); });
    auto text = m_texts.find(tag.info);
    return text != m_texts.end() ? text->second : std::string();
}

} // namespace KXImageIO
