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
        if (!tag->info || !Exiv2::ExifTags::tagList(exiv2Name(*tag->info->group)))
            continue;
        auto value = Exiv2::Value::create(static_cast<Exiv2::TypeId>(tag->type));
        value->read(tag->data.data(), static_cast<long>(tag->data.size()), machineOrder);
        exif.add(Exiv2::ExifKey(tag->number, exiv2Name(*tag->info->group)), value.get());
    }
    return exif;
}

static std::string textOf(const Exiv2::Exifdatum &datum, const Exiv2::ExifData &exif)
{
    std::ostringstream stream;
    stream.imbue(std::locale::classic());
    try {
        datum.write(stream, &exif);
    } catch (const std::exception &) {
        return {}; // a value unlike those that the maker's cameras write
    }
    constexpr size_t longest = 400;
    std::string text = withoutTrailingBlanks(toUTF8(stream.str()));
    size_t blank = text.size() > longest ? text.rfind(' ', longest) : text.npos;
    return blank == text.npos ? text : text.substr(0, blank) + " …";
}

// "234765625/100000000", where exiv2 has no better words.
static bool isBareFraction(const Exiv2::Exifdatum &datum, const std::string &text)
{
    const Exiv2::TypeId type = datum.typeId();
    return (type == Exiv2::unsignedRational || type == Exiv2::signedRational) && text == datum.toString();
}

static std::map<const TagInfo *, std::string> textsOf(const std::vector<ModelTag> &tags)
{
    // exiv2 doesn't promise that several threads may word texts at a time.
    static std::mutex wording;
    std::lock_guard lock(wording);
    startExiv2();
    std::map<const TagInfo *, std::string> texts;
    Exiv2::ExifData exif = exifDataOf(tags);
    for (const Exiv2::Exifdatum &datum : exif) {
        std::string text = textOf(datum, exif);
        if (!isBareFraction(datum, text))
            texts[groupOf(datum.groupName())->find(datum.tag())] = std::move(text);
    }
    return texts;
}

std::string Makernotes::text(const Tag &tag) const
{
    std::call_once(m_worded, [this] { m_texts = textsOf(decode(m_encodedTags)); });
    auto text = m_texts.find(tag.info);
    return text != m_texts.end() ? text->second : plainText(tag);
}

} // namespace KXImageIO
