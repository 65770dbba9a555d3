#include "SavedMetadata.h"

#include "ExifKey.h"
#include "Exiv2Tags.h"
#include "keywords.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>
#include <string_view>

#include <QDateTime>
#include <QSet>
#include <QStringEncoder>

using KXImageIO::ExifKey;
using KXImageIO::Metadata;

namespace {

constexpr const char *copiedImageTags[] = {"Make", "Model"};
constexpr const char *copiedExifTags[] = {"ExposureTime", "FNumber", "ISOSpeedRatings", "DateTimeOriginal",
    "DateTimeDigitized", "CompressedBitsPerPixel", "ShutterSpeedValue", "ApertureValue", "BrightnessValue",
    "ExposureBiasValue", "MaxApertureValue", "SubjectDistance", "MeteringMode", "LightSource", "Flash",
    "FlashEnergy", "FocalLength", "SubjectArea", "SubsecTime", "SubsecTimeDigitized", "FocalPlaneXResolution",
    "FocalPlaneYResolution", "FocalPlaneResolutionUnit", "ExposureIndex", "SensingMethod", "SceneType",
    "CustomRendered", "ExposureMode", "WhiteBalance", "DigitalZoomRatio", "FocalLenIn35mmFilm",
    "SceneCaptureType", "GainControl", "Contrast", "Saturation", "Sharpness", "SubjectDistRange",
    "ImageUniqueID", "GammaCoefficient", "ExposureProgram", "SubsecTimeOriginal", "OffsetTimeOriginal",
    "OffsetTimeDigitized", "LensSpecification", "LensMake", "LensModel"};
// What these say stands in a field of IPTC as well, which the user may have changed.
constexpr std::pair<const char *, std::string_view> describingTags[] = {
    {"ImageDescription", "Caption-Abstract"}, {"Artist", "By-line"}, {"Copyright", "CopyrightNotice"}};
constexpr uint16_t lastCopiedGPSTag = 30; // all from the first one behind the version

constexpr qsizetype characterCodeSize = 8;

Exiv2::DataValue undefinedValue(const QByteArray &bytes)
{
    return {reinterpret_cast<const Exiv2::byte *>(bytes.data()), long(bytes.size())};
}

// Behind the code of its characters.
Exiv2::DataValue commentValue(const QString &comment)
{
    if (std::ranges::all_of(comment, [](QChar c) { return c.unicode() < 128; }))
        return undefinedValue(QByteArray("ASCII\0\0\0", characterCodeSize) + comment.toLatin1());
    const QByteArray wide = QStringEncoder(QStringEncoder::Utf16LE)(comment);
    return undefinedValue(QByteArray("UNICODE\0", characterCodeSize) + wide);
}

void copyTag(Exiv2::ExifData &exif, const char *group, const KXImageIO::Tag &tag)
{
    const Exiv2::ExifKey key(tag.number, group);
    const QByteArray bytes(reinterpret_cast<const char *>(tag.data.data()), qsizetype(tag.data.size()));
    if (tag.type == KXImageIO::TagType::Undefined && bytes.startsWith("UNICODE")) { // it was read as UTF-8
        const Exiv2::DataValue value = commentValue(QString::fromUtf8(bytes.mid(characterCodeSize)));
        exif.add(key, &value);
    } else if (!bytes.isEmpty()) {
        const auto value = Exiv2::Value::create(Exiv2::TypeId(tag.type));
        value->read(tag.data.data(), long(tag.data.size()), KXImageIO::machineOrder);
        exif.add(key, value.get());
    }
}

void writeTags(Exiv2::ExifData &exif, const char *group, const Metadata &source, const std::string &prefix,
    std::span<const char *const> names)
{
    for (const char *name : names) {
        if (const auto tag = source.getTag(ExifKey(prefix + name)))
            copyTag(exif, group, *tag);
    }
}

void writeExifTags(Exiv2::ExifData &exif, const SavedMetadata &saved)
{
    writeTags(exif, "Photo", saved.source, "Exif.Exif.", copiedExifTags);
    const auto own = saved.source.getTag(ExifKey("Exif.Exif.UserComment"));
    const QString comment =
        saved.edits.iptc.value("UserComment", QString::fromStdString(own ? own->valueText() : "")).toString();
    if (!comment.isEmpty())
        exif["Exif.Photo.UserComment"] = commentValue(comment);
    exif["Exif.Photo.ExifVersion"] = undefinedValue("0232");
    exif["Exif.Photo.FlashpixVersion"] = undefinedValue("0100");
    if (saved.isJPEG)
        exif["Exif.Photo.ComponentsConfiguration"] = undefinedValue(QByteArray("\1\2\3\0", 4)); // Y, Cb, Cr
    exif["Exif.Photo.PixelXDimension"] = uint32_t(saved.size.width());
    exif["Exif.Photo.PixelYDimension"] = uint32_t(saved.size.height());
    exif["Exif.Photo.ColorSpace"] = uint16_t(saved.colorSpace);
}

void writeDegrees(Exiv2::ExifData &exif, const std::string &key, double degrees, const char *side)
{
    constexpr int64_t second = 10000;
    const int64_t parts = std::llround(std::abs(degrees) * 3600 * second);
    Exiv2::URationalValue value;
    value.value_ = {{uint32_t(parts / (3600 * second)), 1}, {uint32_t(parts / (60 * second) % 60), 1},
        {uint32_t(parts % (60 * second)), uint32_t(second)}};
    exif[key] = value;
    exif[key + "Ref"] = side;
}

void writeGPSTags(Exiv2::ExifData &exif, const SavedMetadata &saved)
{
    const long countBefore = exif.count();
    for (const Metadata::TagPtr &tag : saved.source.tags(Metadata::GPS)) {
        if (tag->number >= 1 && tag->number <= lastCopiedGPSTag)
            copyTag(exif, "GPSInfo", *tag);
    }
    if (const auto &place = saved.edits.location) {
        writeDegrees(exif, "Exif.GPSInfo.GPSLatitude", place->latitude, place->latitude < 0 ? "S" : "N");
        writeDegrees(exif, "Exif.GPSInfo.GPSLongitude", place->longitude, place->longitude < 0 ? "W" : "E");
    }
    if (exif.count() > countBefore)
        exif["Exif.GPSInfo.GPSVersionID"] = "2 3 0 0";
}

// As it stands: exiv2 would read a meaning into some beginnings.
void addXMP(Exiv2::XmpData &xmp, const char *name, const QStringList &texts)
{
    const Exiv2::XmpKey key(name);
    const Exiv2::TypeId type = Exiv2::XmpProperties::propertyType(key);
    if (type == Exiv2::xmpBag || type == Exiv2::xmpSeq) {
        Exiv2::XmpArrayValue value(type);
        for (const QString &text : texts)
            value.read(text.toStdString());
        xmp.add(key, &value);
    } else if (type == Exiv2::langAlt) {
        Exiv2::LangAltValue value;
        value.value_["x-default"] = texts.join(", ").toStdString();
        xmp.add(key, &value);
    } else {
        Exiv2::XmpTextValue value;
        value.value_ = texts.join(", ").toStdString();
        xmp.add(key, &value);
    }
}

QStringList itemsIn(const Metadata &source, const QString &key)
{
    QStringList items;
    if (const auto tag = source.getTag(ExifKey(key.toStdString()))) {
        for (const std::string &item : KXImageIO::itemsOf(*tag))
            items.append(QString::fromStdString(item));
    }
    return items;
}

} // namespace

QByteArray SavedMetadata::exif() const
{
    KXImageIO::startExiv2();
    Exiv2::ExifData exif;
    writeTags(exif, "Image", source, "Exif.Image.", copiedImageTags);
    exif["Exif.Image.Orientation"] = uint16_t(orientation);
    exif["Exif.Image.XResolution"] = Exiv2::URational(uint32_t(resolution.width()), 1);
    exif["Exif.Image.YResolution"] = Exiv2::URational(uint32_t(resolution.height()), 1);
    exif["Exif.Image.ResolutionUnit"] = uint16_t(2); // inches
    if (isJPEG)
        exif["Exif.Image.YCbCrPositioning"] = uint16_t(1); // centred
    exif["Exif.Image.Software"] = "Vosk v" VOSK_VERSION;
    exif["Exif.Image.DateTime"] = QDateTime::currentDateTime().toString("yyyy:MM:dd HH:mm:ss").toStdString();
    if (isIncluded) {
        for (const auto &[name, field] : describingTags) {
            const std::string key = std::string("Exif.Image.") + name;
            const auto own = source.getTag(ExifKey(key));
            if (!own)
                continue;
            const QStringList present =
                textsOf(*std::ranges::find(iptcConversionTags(), field, &ConversionTag::name));
            exif[key] = present.isEmpty() ? own->text() : present.join("; ").toStdString();
        }
        writeExifTags(exif, *this);
        writeGPSTags(exif, *this);
    }
    Exiv2::Blob block;
    Exiv2::ExifParser::encode(block, Exiv2::littleEndian, exif);
    return {reinterpret_cast<const char *>(block.data()), qsizetype(block.size())};
}

QStringList SavedMetadata::textsOf(const ConversionTag &field) const
{
    const QString key = field.metadataKey();
    QStringList items = itemsIn(source, key);
    if (key == "Exif.IPTC.StarRating" && edits.rating)
        items = {QString::number(edits.rating)};
    const QString own = items.join(',');
    const QString text = preset.merged(field, edits.iptc.value(key, own).toString());
    if (items.size() > 1 && text.startsWith(own + ", "))
        items.append(text.mid(own.size() + 2));
    else if (text != own)
        items = {text};
    items.removeAll(QString());
    return items;
}

// The program takes "Doe, John" for two keywords. While the picture has both, they are saved as it had them.
QStringList SavedMetadata::keywords() const
{
    const QStringList present = preset.mergedKeywords(edits.keywords);
    QSet<QString> keys;
    for (const QString &word : present)
        keys.insert(keywordKey(word));
    const auto isPresent = [&](const QString &word) { return keys.contains(keywordKey(word)); };
    std::map<QString, QStringList> ownByWord;
    for (const QString &own : itemsIn(source, "Exif.IPTC.Keywords")) {
        const QStringList words = IVTokenizeString(own);
        if (!std::ranges::all_of(words, isPresent))
            continue;
        for (const QString &word : words)
            ownByWord[word].append(words.size() > 1 ? own : word);
    }
    QStringList keywords;
    for (const QString &word : present) {
        const auto own = ownByWord.find(word);
        keywords += own != ownByWord.end() ? own->second : QStringList{word};
    }
    return withoutDuplicates(keywords);
}

QByteArray SavedMetadata::iptc() const
{
    if (!isIncluded)
        return {};
    Exiv2::IptcData iptc;
    const auto add = [&](const QString &key, const QString &text) {
        const uint16_t number = ExifKey(key.toStdString()).number();
        const Exiv2::StringValue value(text.toStdString());
        if (!text.isEmpty() && number >> 8 == Exiv2::IptcDataSets::application2)
            iptc.add(Exiv2::Iptcdatum(Exiv2::IptcKey(number & 0xFF, number >> 8), &value));
    };
    iptc["Iptc.Envelope.CharacterSet"] = "\x1B%G"; // UTF-8
    iptc["Iptc.Application2.RecordVersion"] = uint16_t(4);
    const long countBefore = iptc.count();
    for (const ConversionTag &field : iptcConversionTags()) {
        for (const QString &text : textsOf(field))
            add(field.metadataKey(), text);
    }
    for (const QString &keyword : keywords())
        add("Exif.IPTC.Keywords", keyword);
    if (iptc.count() == countBefore)
        return {};
    const Exiv2::DataBuf block = Exiv2::IptcParser::encode(iptc);
    return {reinterpret_cast<const char *>(block.pData_), block.size_};
}

QByteArray SavedMetadata::xmp() const
{
    if (!isIncluded)
        return {};
    KXImageIO::startExiv2();
    Exiv2::XmpData xmp;
    for (const ConversionTag &field : iptcConversionTags()) {
        if (const QStringList texts = field.xmpKey ? textsOf(field) : QStringList(); !texts.isEmpty())
            addXMP(xmp, field.xmpKey, texts);
    }
    if (const QStringList texts = keywords(); !texts.isEmpty())
        addXMP(xmp, "Xmp.dc.subject", texts);
    std::string packet;
    if (Exiv2::XmpParser::encode(packet, xmp, Exiv2::XmpParser::useCompactFormat, 1))
        throw std::runtime_error("The metadata can't be written");
    return QByteArray::fromStdString(packet);
}
