#pragma once

#include "Exiv2Reader.h"
#include "TagLib.h"

#include <string>
#include <vector>

#include <exiv2/exiv2.hpp>

namespace KXImageIO {

// Between exiv2's data and this library's tags.

const Exiv2::ByteOrder machineOrder =
    std::endian::native == std::endian::little ? Exiv2::littleEndian : Exiv2::bigEndian;

const TagGroup *groupOf(const std::string &exiv2Name); // none for a directory that isn't kept
std::string exiv2Name(const TagGroup &group);

ReadTags tagsOf(const Exiv2::ExifData &exif);
std::vector<ModelTag> tagsOf(const Exiv2::IptcData &iptc);

// A field that stands there several times (keywords, authors) is one tag, whose text has commas between them.
// They may hold commas themselves, so each follows once more behind the text's closing zero.
std::shared_ptr<Tag> buildListTag(uint16_t number, const std::vector<std::string> &items);
std::vector<std::string> itemsOf(const Tag &tag); // of any other tag: its text
// IPTC has little room for a text. Where it was cut there, the other tag may have the whole.
void restoreCutItems(Tag &tag, const Tag &other);

} // namespace KXImageIO
