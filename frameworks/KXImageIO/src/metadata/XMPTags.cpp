#include "XMPTags.h"

#include "Exiv2Tags.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <iterator>
#include <optional>
#include <string>

namespace KXImageIO {

struct XMPField {
    const char *key;
    uint16_t number;
};

// What exiv2 doesn't carry over by itself.
constexpr XMPField xmpFields[] = {
    {"Xmp.iptc.IntellectualGenre", 516},
    {"Xmp.iptc.SubjectCode", 524},
    {"Xmp.iptc.Scene", 16385},
    {"Xmp.xmpRights.UsageTerms", 16387},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiAdrExtadr", 16388},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiAdrCity", 16389},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiAdrRegion", 16390},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiAdrPcode", 16391},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiAdrCtry", 16392},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiTelWork", 16393},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiEmailWork", 16394},
    {"Xmp.iptc.CreatorContactInfo/Iptc4xmpCore:CiUrlWork", 16395},
};

static std::vector<std::string> textsOf(const Exiv2::Xmpdatum &datum)
{
    if (datum.typeId() == Exiv2::xmpText)
        return {datum.toString()};
    std::vector<std::string> texts;
    for (long i = 0; i < long(datum.count()); ++i)
        texts.push_back(datum.toString(i));
    return texts;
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

// Dates are carried over here, since exiv2 would turn them into the time zone of this machine, while EXIF
// keeps what the camera's clock showed.
struct XMPDate {
    std::array<const char *, 2> keys; // the first one that is there counts
    Metadata::Model model;
    uint16_t dateNumber;
    uint16_t subsecondsNumber;
    uint16_t iptcDateNumber; // 0: none
    uint16_t iptcTimeNumber;
};

constexpr XMPDate xmpDates[] = {
    {{"Xmp.xmp.ModifyDate", "Xmp.tiff.DateTime"}, Metadata::Image, 306, 37520, 0, 0},
    {{"Xmp.exif.DateTimeOriginal", "Xmp.photoshop.DateCreated"}, Metadata::Exif, 36867, 37521, 567, 572},
    {{"Xmp.exif.DateTimeDigitized", "Xmp.xmp.CreateDate"}, Metadata::Exif, 36868, 37522, 574, 575},
};

struct Moment {
    std::array<unsigned, 6> fields{}; // year to second
    std::string subseconds;
    std::string zone = "+0000";

    std::string text(const char *format) const
    {
        std::array<char, 100> buffer;
        auto [year, month, day, hour, minute, second] = fields;
        std::snprintf(buffer.data(), buffer.size(), format, year, month, day, hour, minute, second);
        return buffer.data();
    }
};

// "2010-12-12T12:41:35.25+01:00", or less of it. Of an old photo, people may know only the year.
static std::optional<Moment> momentOf(std::string text)
{
    if (text.size() == 4 || text.size() == 7)
        text += std::string_view("0000-01-01").substr(text.size());
    Moment moment;
    auto &[year, month, day, hour, minute, second] = moment.fields;
    if (std::sscanf(text.c_str(), "%4u-%2u-%2uT%2u:%2u:%2u", &year, &month, &day, &hour, &minute, &second)
        < 3)
        return {};
    size_t zone = std::min(text.find_first_of("+-", 10), text.size());
    size_t point = std::min(text.find('.'), zone);
    constexpr std::string_view digits = "0123456789";
    if (point < zone)
        moment.subseconds = text.substr(point + 1, text.find_first_not_of(digits, point + 1) - point - 1);
    if (text.size() == zone + 6)
        moment.zone = text.substr(zone, 3) + text.substr(zone + 4);
    return moment;
}

static void moveDate(std::vector<ModelTag> &tags, Exiv2::XmpData &xmp, const XMPDate &date)
{
    std::optional<Moment> moment;
    for (const char *key : date.keys) {
        auto datum = xmp.findKey(Exiv2::XmpKey(key));
        if (datum == xmp.end())
            continue;
        if (!moment)
            moment = momentOf(datum->toString());
        xmp.erase(datum);
    }
    if (!moment)
        return;
    auto add = [&tags](Metadata::Model model, uint16_t number, const std::string &text) {
        if (number && !text.empty())
            tags.push_back({model, Tag::buildTagString(number, text)});
    };
    std::string digits = moment->text("%04u%02u%02u%02u%02u%02u");
    add(date.model, date.dateNumber, moment->text("%04u:%02u:%02u %02u:%02u:%02u"));
    add(Metadata::Exif, date.subsecondsNumber, moment->subseconds);
    add(Metadata::IPTC, date.iptcDateNumber, digits.substr(0, 8));
    add(Metadata::IPTC, date.iptcTimeNumber, digits.substr(8) + moment->zone);
}

std::vector<ModelTag> tagsOf(Exiv2::XmpData xmp)
{
    std::vector<ModelTag> tags;
    for (const XMPDate &date : xmpDates)
        moveDate(tags, xmp, date);
    Exiv2::ExifData exif;
    Exiv2::copyXmpToExif(xmp, exif);
    std::ranges::move(tagsOf(exif).tags, std::back_inserter(tags));
    Exiv2::IptcData iptc;
    Exiv2::copyXmpToIptc(xmp, iptc);
    auto characterSet = iptc.findKey(Exiv2::IptcKey("Iptc.Envelope.CharacterSet"));
    if (characterSet != iptc.end())
        iptc.erase(characterSet);
    std::ranges::move(tagsOf(iptc), std::back_inserter(tags));
    for (const XMPField &field : xmpFields) {
        auto datum = xmp.findKey(Exiv2::XmpKey(field.key));
        if (datum != xmp.end())
            tags.push_back({Metadata::IPTC, buildListTag(field.number, textsOf(*datum))});
    }
    if (auto rating = ratingOf(xmp)) {
        auto value = static_cast<uint16_t>(*rating);
        tags.push_back({Metadata::ImageIO, Tag::buildTag16(Metadata::Rating, value, true)});
    }
    return tags;
}

} // namespace KXImageIO
