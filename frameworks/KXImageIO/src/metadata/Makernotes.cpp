#include "Makernotes.h"

#include "Exiv2Tags.h"
#include "TagCoder.h"
#include "TagText.h"

#include <locale>
#include <sstream>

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

static Exiv2::ExifData exifDataOf(const std::vector<ModelTag> &tags)
{
    Exiv2::ExifData exif;
    for (const auto &[model, tag] : tags) {
        if (!tag->info)
            continue;
        auto value = Exiv2::Value::create(static_cast<Exiv2::TypeId>(tag->type));
        value->read(tag->data.data(), static_cast<long>(tag->data.size()), machineOrder);
        exif.add(Exiv2::ExifKey(tag->number, exiv2Name(*tag->info->group)), value.get());
    }
    return exif;
}

static std::string textOf(const Exiv2::Exifdatum &datum, const Exiv2::ExifData &exif)
{
    constexpr size_t longest = 400;
    std::ostringstream stream;
    stream.imbue(std::locale::classic());
    datum.write(stream, &exif);
    std::string text = withoutTrailingBlanks(toUTF8(stream.str()));
    return text.size() <= longest ? text : toUTF8(text.substr(0, text.rfind(' ', longest))) + " …";
}

static std::map<const TagInfo *, std::string> textsOf(const std::vector<ModelTag> &tags)
{
    // exiv2 words its texts with tables that it fills on the way.
    static std::mutex wording;
    std::lock_guard lock(wording);
    startExiv2();
    std::map<const TagInfo *, std::string> texts;
    Exiv2::ExifData exif = exifDataOf(tags);
    for (const Exiv2::Exifdatum &datum : exif)
        texts[groupOf(datum.groupName())->find(datum.tag())] = textOf(datum, exif);
    return texts;
}

std::string Makernotes::text(const Tag &tag) const
{
    std::call_once(m_worded, [this] { m_texts = textsOf(decode(m_encodedTags)); });
    auto text = m_texts.find(tag.info);
    return text != m_texts.end() ? text->second : std::string();
}

} // namespace KXImageIO
