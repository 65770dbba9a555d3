#include "Exiv2Reader.h"

#include "TagLib.h"
#include "TagText.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <locale>
#include <mutex>
#include <optional>
#include <set>
#include <sstream>
#include <stdexcept>

#include <exiv2/exiv2.hpp>
#include <libintl.h>

namespace KXImageIO {

using Model = Metadata::Model;

static void lockNamespaces(void *mutex, bool lock)
{
    auto names = static_cast<std::recursive_mutex *>(mutex);
    lock ? names->lock() : names->unlock();
}

void startExiv2()
{
    static std::recursive_mutex namespaces;
    static std::once_flag started;
    std::call_once(started, [] {
        Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
        Exiv2::enableBMFF(true);
        Exiv2::XmpParser::initialize(lockNamespaces, &namespaces);
        // Its texts stay as they are in the source: the first call sets the folder of translations, the
        // second one leads nowhere.
        Exiv2::exvGettext("");
        bindtextdomain("exiv2", "/nonexistent");
    });
}

// ---- From exiv2's values to tags

static const Exiv2::ByteOrder machineOrder =
    std::endian::native == std::endian::little ? Exiv2::littleEndian : Exiv2::bigEndian;

struct GroupName {
    std::string_view exiv2;
    std::string_view ours;
};

// Maker-note groups have the same names.
constexpr GroupName groupNames[] = { { "Photo", "Exif" }, { "GPSInfo", "GPS" },
    { "Iop", "Interoperability" } };

static const TagGroup *groupOf(const std::string &exiv2Name)
{
    auto name = std::ranges::find(groupNames, exiv2Name, &GroupName::exiv2);
    return TagLib::instance().group(name != std::end(groupNames) ? name->ours : exiv2Name);
}

static std::string exiv2Name(const TagGroup &group)
{
    auto name = std::ranges::find(groupNames, group.name, &GroupName::ours);
    return std::string(name != std::end(groupNames) ? name->exiv2 : group.name);
}

// Places in the file and blocks that are read on their own.
static bool isStructure(const TagGroup &group, uint16_t number)
{
    constexpr std::array<uint16_t, 11> numbers{ 330, 700, 33723, 34377, 34665, 34675, 34853, 37500, 37724,
        40965, 50740 };
    return group.model != Metadata::Makernote && std::ranges::binary_search(numbers, number);
}

// Larger ones are pictures and tables that no reader looks at.
static bool isReadable(const TagGroup &group, const Exiv2::Exifdatum &datum)
{
    constexpr long largestMakernote = 4096;
    constexpr long largest = 65536;
    return datum.count() > 0
        && datum.size() <= (group.model == Metadata::Makernote ? largestMakernote : largest);
}

static TagType typeOf(Exiv2::TypeId type)
{
    return type >= Exiv2::unsignedByte && type <= Exiv2::tiffDouble ? static_cast<TagType>(type)
                                                                    : TagType::Undefined;
}

// The code of its characters, then the comment as UTF-8.
static std::vector<uint8_t> commentBytes(const Exiv2::CommentValue &comment)
{
    constexpr size_t codeLength = 8;
    std::string code = comment.value_.substr(0, codeLength);
    code.resize(codeLength);
    std::string bytes = code + comment.comment();
    return { bytes.begin(), bytes.end() };
}

static std::shared_ptr<Tag> tagOf(const TagGroup &group, const Exiv2::Exifdatum &datum)
{
    auto tag = std::make_shared<Tag>();
    tag->number = datum.tag();
    tag->parent = group.parent;
    tag->info = group.find(datum.tag());
    tag->type = typeOf(datum.typeId());
    if (auto comment = dynamic_cast<const Exiv2::CommentValue *>(&datum.value())) {
        tag->data = commentBytes(*comment);
        tag->count = static_cast<uint32_t>(tag->data.size());
        return tag;
    }
    tag->count = static_cast<uint32_t>(datum.count());
    tag->data.resize(datum.size());
    datum.copy(tag->data.data(), machineOrder);
    return tag;
}

// What exiv2 consults to tell which lens it was.
static bool isLensFact(const TagGroup &group, uint16_t number)
{
    constexpr std::array<uint16_t, 6> numbers{ 271, 272, 33437, 37378, 37381, 37386 };
    return (group.model == Metadata::Image || group.model == Metadata::Exif)
        && std::ranges::binary_search(numbers, number);
}

static ReadTags tagsOf(const Exiv2::ExifData &exif)
{
    ReadTags result;
    std::vector<uint8_t> makernotes;
    int directory = 0;
    for (const Exiv2::Exifdatum &datum : exif) {
        const TagGroup *group = groupOf(datum.groupName());
        if (!group || isStructure(*group, datum.tag()) || !isReadable(*group, datum))
            continue;
        std::shared_ptr<Tag> tag = tagOf(*group, datum);
        if (group->model == Metadata::Makernote && tag->info) {
            directory = group->makernoteDirectory;
            encode(makernotes, group->model, *tag);
        }
        if (isLensFact(*group, tag->number))
            encode(makernotes, group->model, *tag);
        if (group->model != Metadata::Makernote)
            result.tags.push_back({ group->model, std::move(tag) });
    }
    if (directory)
        result.makernotes = std::make_shared<Makernotes>(directory, std::move(makernotes));
    return result;
}

static std::shared_ptr<Tag> tagOf(const Exiv2::Iptcdatum &datum)
{
    auto number = static_cast<uint16_t>(datum.record() << 8 | datum.tag());
    if (datum.typeId() == Exiv2::unsignedShort)
        return Tag::buildTag16(number, static_cast<uint16_t>(datum.toLong()));
    std::string text(datum.size(), '\0');
    datum.copy(reinterpret_cast<Exiv2::byte *>(text.data()), Exiv2::bigEndian);
    return Tag::buildTagString(number, text);
}

// A field that stands there several times (keywords) becomes one tag with commas.
static void addIPTC(std::vector<ModelTag> &result, const Exiv2::IptcData &iptc)
{
    std::map<uint16_t, std::shared_ptr<Tag>> tags;
    for (const Exiv2::Iptcdatum &datum : iptc) {
        std::shared_ptr<Tag> tag = tagOf(datum);
        std::shared_ptr<Tag> &known = tags[tag->number];
        known = known && tag->type == TagType::Ascii
            ? Tag::buildTagString(tag->number, known->text() + "," + tag->text())
            : tag;
    }
    for (auto &[number, tag] : tags)
        result.push_back({ Metadata::IPTC, tag });
}

// ---- XMP

struct XMPField {
    const char *key;
    uint16_t number;
};

// What exiv2 doesn't carry over by itself.
constexpr XMPField xmpFields[] = {
    { "Xmp.iptc.IntellectualGenre", 516 },
    { "Xmp.iptc.SubjectCode", 524 },
    { "Xmp.iptc.Scene", 16385 },
    { "Xmp.xmpRights.UsageTerms", 16387 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiAdrExtadr", 16388 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiAdrCity", 16389 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiAdrRegion", 16390 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiAdrPcode", 16391 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiAdrCtry", 16392 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiTelWork", 16393 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiEmailWork", 16394 },
    { "Xmp.iptc.CreatorContactInfo/iptc:CiUrlWork", 16395 },
};

static std::string joined(const Exiv2::Xmpdatum &datum)
{
    std::string text;
    for (long i = 0; i < std::max(datum.count(), 1L); ++i)
        text += (i ? "," : "") + datum.toString(i);
    return text;
}

static std::optional<int> ratingOf(const Exiv2::XmpData &xmp)
{
    auto datum = xmp.findKey(Exiv2::XmpKey("Xmp.xmp.Rating"));
    if (datum == xmp.end())
        return {};
    std::string text = datum->toString();
    int rating = 0;
    auto end = std::from_chars(text.data(), text.data() + text.size(), rating);
    return end.ec == std::errc() && rating >= -1 && rating <= 5 ? std::optional(rating) : std::nullopt;
}

static std::vector<ModelTag> tagsOf(const Exiv2::XmpData &xmp)
{
    Exiv2::ExifData exif;
    Exiv2::copyXmpToExif(xmp, exif);
    std::vector<ModelTag> tags = std::move(tagsOf(exif).tags);
    Exiv2::IptcData iptc;
    Exiv2::copyXmpToIptc(xmp, iptc);
    addIPTC(tags, iptc);
    for (const XMPField &field : xmpFields) {
        auto datum = xmp.findKey(Exiv2::XmpKey(field.key));
        if (datum != xmp.end())
            tags.push_back({ Metadata::IPTC, Tag::buildTagString(field.number, joined(*datum)) });
    }
    if (auto rating = ratingOf(xmp)) {
        auto value = static_cast<uint16_t>(*rating);
        tags.push_back({ Metadata::ImageIO, Tag::buildTag16(Metadata::Rating, value, true) });
    }
    return tags;
}

// ---- Blocks and files

static bool startsWith(Metadata::Bytes data, std::string_view text)
{
    return data.size() >= text.size() && std::memcmp(data.data(), text.data(), text.size()) == 0;
}

ReadTags readExifBlock(Metadata::Bytes data)
{
    using namespace std::string_view_literals;
    constexpr auto header = "Exif\0\0"sv;
    constexpr size_t largest = 1 << 28;
    if (startsWith(data, header))
        data = data.subspan(header.size());
    if (data.size() > largest || !(startsWith(data, "II*\0"sv) || startsWith(data, "MM\0*"sv)))
        throw std::runtime_error("Not an Exif block");
    startExiv2();
    Exiv2::ExifData exif;
    Exiv2::ExifParser::decode(exif, data.data(), static_cast<uint32_t>(data.size()));
    return tagsOf(exif);
}

// The record inside Photoshop's resources, or the data itself.
static Metadata::Bytes iptcRecord(Metadata::Bytes data)
{
    using namespace std::string_view_literals;
    constexpr auto header = "Photoshop 3.0\0"sv;
    if (startsWith(data, header))
        data = data.subspan(header.size());
    if (!startsWith(data, "8BIM"))
        return data;
    const Exiv2::byte *record = nullptr;
    uint32_t headerSize = 0, size = 0;
    if (Exiv2::Photoshop::locateIptcIrb(
            data.data(), static_cast<long>(data.size()), &record, &headerSize, &size))
        return {};
    return { record + headerSize, size };
}

ReadTags readIPTCBlock(Metadata::Bytes data)
{
    startExiv2();
    Metadata::Bytes record = iptcRecord(data);
    Exiv2::IptcData iptc;
    if (Exiv2::IptcParser::decode(iptc, record.data(), static_cast<uint32_t>(record.size())) || iptc.empty())
        throw std::runtime_error("Not an IPTC block");
    ReadTags result;
    addIPTC(result.tags, iptc);
    return result;
}

ReadTags readXMP(Metadata::Bytes packet)
{
    startExiv2();
    Exiv2::XmpData xmp;
    if (Exiv2::XmpParser::decode(xmp, std::string(packet.begin(), packet.end())))
        throw std::runtime_error("Not an XMP packet");
    return { {}, tagsOf(xmp), {} };
}

static ReadTags tagsOf(Exiv2::Image &image)
{
    image.readMetadata();
    ReadTags result = tagsOf(image.exifData());
    addIPTC(result.tags, image.iptcData());
    result.xmpTags = tagsOf(image.xmpData());
    return result;
}

ReadTags readPictureFile(const std::filesystem::path &path)
{
    startExiv2();
    // An absolute path is never taken for an address.
    return tagsOf(*Exiv2::ImageFactory::open(std::filesystem::absolute(path).string()));
}

ReadTags readPictureFile(Metadata::Bytes file)
{
    startExiv2();
    return tagsOf(*Exiv2::ImageFactory::open(file.data(), static_cast<long>(file.size())));
}

// ---- Texts of maker notes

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
    std::string text = toUTF8(stream.str());
    return text.size() <= longest ? text : toUTF8(text.substr(0, text.rfind(' ', longest))) + " …";
}

std::map<const TagInfo *, std::string> makernoteTexts(const std::vector<ModelTag> &tags)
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

} // namespace KXImageIO
