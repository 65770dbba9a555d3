// What an image answers when it is asked for facts.

#include "CameraItem.h"
#include "ExifKey.h"
#include "FileFacts.h"
#include "IVImage.h"
#include "Image.h"
#include "ImageProperties.h"
#include "KXFractionNumber.h"
#include "Number.h"
#include "dateFromIso8601.h"
#include "degreesText.h"
#include "text.h"

#include <array>
#include <chrono>
#include <cmath>
#include <map>

#include <QRegularExpression>

using KXImageIO::ExifKey;
using KXImageIO::Metadata;

namespace {

const QString userComment = "Exif.Exif.UserComment";
const QString latitude = "Exif.GPS.GPSLatitude";
const QString longitude = "Exif.GPS.GPSLongitude";

// The date of a key stands in two tags: the date, and its fraction or its time.
const std::map<QString, QString> exifDates = {
    {"Exif.Image.DateTime", "Exif.Exif.SubsecTime"},
    {"Exif.Exif.DateTime", "Exif.Exif.SubsecTime"},
    {"Exif.Exif.DateTimeOriginal", "Exif.Exif.SubsecTimeOriginal"},
    {"Exif.Exif.DateTimeDigitized", "Exif.Exif.SubsecTimeDigitized"},
};
const std::map<QString, QString> iptcDates = {
    {"Exif.IPTC.ReleaseDate", "Exif.IPTC.ReleaseTime"},
    {"Exif.IPTC.ExpirationDate", "Exif.IPTC.ExpirationTime"},
    {"Exif.IPTC.DateCreated", "Exif.IPTC.TimeCreated"},
    {"Exif.IPTC.DigitalCreationDate", "Exif.IPTC.DigitalCreationTime"},
    {"Exif.IPTC.ReferenceDate", {}},
    {"Exif.IPTC.DateSent", {}},
};

// Several questions about one file follow each other, so the last files read are kept.
void keepForAWhile(IVImage::MetadataPtr metadata)
{
    static std::mutex mutex;
    static std::array<IVImage::MetadataPtr, 64> last;
    static size_t next = 0;
    std::lock_guard lock(mutex);
    last[next++ % last.size()].swap(metadata); // the old one is freed without the lock
}

Metadata::TagPtr tagOf(const Metadata &metadata, const QString &key)
{
    try {
        return metadata.getTag(ExifKey(key.toStdString()));
    } catch (const std::exception &) {
        return nullptr; // there is no such group
    }
}

QString textOf(const Metadata &metadata, const QString &key)
{
    const auto tag = key.isEmpty() ? nullptr : tagOf(metadata, key);
    return tag ? QString::fromStdString(tag->valueText()) : QString();
}

QDateTime exifDateOf(const QString &text, const QString &fraction)
{
    QDateTime date = QDateTime::fromString(text, "yyyy:MM:dd HH:mm:ss");
    if (!date.isValid())
        date = dateFromIso8601(text).value_or(QDateTime());
    bool isNumber = false;
    const double seconds = ("0." + fraction.trimmed()).toDouble(&isNumber);
    return date.isValid() && isNumber ? date.addMSecs(std::lround(seconds * 1000)) : date;
}

QDateTime iptcDateOf(const QString &date, const QString &time)
{
    if (date.isEmpty() || date == "00000000")
        return {};
    if (date.contains('T') || date.contains('-'))
        return dateFromIso8601(date).value_or(QDateTime());
    static const QRegularExpression colonsAndFraction(":|\\.\\d+");
    const QString zoned = QString(time).remove(colonsAndFraction);
    const QDateTime found = QDateTime::fromString(date + ' ' + zoned, "yyyyMMdd HHmmsst");
    if (found.isValid())
        return found;
    // Without a time that makes sense, the day holds.
    const QDateTime day(QDate::fromString(date, "yyyyMMdd"), QTime(0, 0), Qt::UTC);
    return dateFromIso8601(date + 'T' + zoned).value_or(day);
}

// As people type them: "18.0 mm", "f/2,8", "1/250 s", "-0.7 EV".
QVariant numberIn(const QString &text)
{
    static const QRegularExpression number(R"(([-+]?\d*[.,]?\d+)(?:\s*/\s*(\d+))?)");
    const QRegularExpressionMatch match = number.match(text);
    const double divisor = match.hasCaptured(2) ? match.captured(2).toDouble() : 1;
    if (!match.hasMatch() || divisor == 0)
        return {};
    return match.captured(1).replace(',', '.').toDouble() / divisor;
}

QVariant valid(const auto &value, bool isValid)
{
    return isValid ? QVariant::fromValue(value) : QVariant();
}

QVariant valid(const QDateTime &date)
{
    return valid(date, date.isValid());
}

QVariant valid(const QString &text)
{
    return valid(text, !text.isEmpty());
}

QVariant locationProperty(const IVImage &image, const QString &key)
{
    const auto location = image.geoLocation();
    if (!location)
        return {};
    return key == latitude ? degreesText(location->latitude, 'N', 'S')
                           : degreesText(location->longitude, 'E', 'W');
}

// Some programs write a wrong F-number beside the right aperture.
QVariant apertureOf(const IVImage &image)
{
    const QVariant aperture = image.propertyForName("Exif.Exif.ApertureValue");
    return aperture.isValid() ? aperture : image.propertyForName("Exif.Exif.FNumber");
}

// Facts that are no metadata.
using Property = QVariant (*)(const IVImage &);
const std::map<QString, Property> properties = {
    {IVImageFileSizePropKey, [](const IVImage &image) -> QVariant { return image.fileSize(); }},
    {IVImageFileDatePropKey, [](const IVImage &image) -> QVariant { return image.fileDate(); }},
    {IVImageFileRatingPropKey, [](const IVImage &image) -> QVariant { return image.facts().edits.rating; }},
    {IVImageFlaggedPropKey, [](const IVImage &image) -> QVariant { return image.edits().flagged; }},
    {IVImageColorSpaceNamePropKey, [](const IVImage &image) { return valid(image.facts().colorSpace); }},
    {IVImageColorProfileNamePropKey, [](const IVImage &image) { return valid(image.facts().colorProfile); }},
    {IVImageAperturePropKey, apertureOf},
    {latitude, [](const IVImage &image) { return locationProperty(image, latitude); }},
    {longitude, [](const IVImage &image) { return locationProperty(image, longitude); }},
};

using SizeProperty = QVariant (*)(QSize);
const std::map<QString, SizeProperty> sizeProperties = {
    {IVImagePixelSizePropKey,
        [](QSize size) {
            return QVariant::fromValue(IVImageSize{size.width(), size.height(), false});
        }},
    {IVImagePixelSizeLitePropKey,
        [](QSize size) {
            return QVariant::fromValue(IVImageSize{size.width(), size.height(), true});
        }},
    {IVImagePixelAspectRatioPropKey,
        [](QSize size) { return QVariant::fromValue(IVPixelAspectRatio::pixelAspectRatioWithSize(size)); }},
    {IVImageMegaPixelPropKey,
        [](QSize size) { return QVariant::fromValue(IVImageMpx{qint64(size.width()) * size.height()}); }},
    {IVImageImageOrientationPropKey,
        [](QSize size) -> QVariant {
            return text(size.width() <= size.height() ? "Portrait" : "Landscape");
        }},
};

} // namespace

IVImage::MetadataPtr IVImage::metadata() const
{
    if (const auto picture = this->picture(); picture && picture->isComplete()) {
        if (const auto known = picture->metadata())
            return known;
    }
    {
        std::lock_guard lock(m_mutex);
        if (auto known = m_metadata.lock())
            return known;
    }
    return readMetadata();
}

IVImage::MetadataPtr IVImage::readMetadata() const
{
    const int content = this->content();
    const std::filesystem::path file = path();
    const PictureVersion version = m_cameraFile ? PictureVersion() : PictureVersion::of(file);
    const auto metadata = m_cameraFile
        ? cameraMetadata()
        : std::make_shared<const Metadata>(describedMetadata(file, mayBeMovie()));
    if (!m_cameraFile && !version.picture) // gone, perhaps to another place
        return metadata;
    keepForAWhile(metadata);
    if (!hasFacts()) // a decoded picture knows more
        learn(*metadata, version);
    std::lock_guard lock(m_mutex);
    if (content == m_content)
        m_metadata = metadata;
    return metadata;
}

QVariant IVImage::propertyForName(const QString &key) const
{
    if (const auto property = properties.find(key); property != properties.end())
        return property->second(*this);
    if (const auto property = sizeProperties.find(key); property != sizeProperties.end()) {
        const QSize size = facts().size;
        return size.isEmpty() ? QVariant() : property->second(size);
    }

    const Edits edits = this->edits();
    const QVariant edited = edits.iptc.value(key == userComment ? "UserComment" : key);
    if (const auto date = iptcDates.find(key); date != iptcDates.end() && edited.isValid()) {
        const QDateTime found = iptcDateOf(edited.toString(), edits.iptc.value(date->second).toString());
        return found.isValid() ? found : edited;
    }
    return edited.isValid() ? edited : metadataProperty(key);
}

QVariant IVImage::metadataProperty(const QString &key) const
{
    {
        std::lock_guard lock(m_mutex);
        if (const auto known = m_properties.constFind(key); known != m_properties.constEnd())
            return *known;
    }
    const int content = this->content();
    const MetadataPtr metadata = this->metadata();
    const QString text = textOf(*metadata, key);
    QVariant value = valid(text);
    if (const auto date = exifDates.find(key); date != exifDates.end())
        value = valid(exifDateOf(text, textOf(*metadata, date->second)));
    if (const auto date = iptcDates.find(key); date != iptcDates.end())
        value = valid(iptcDateOf(text, textOf(*metadata, date->second)));
    std::lock_guard lock(m_mutex);
    if (content == m_content)
        m_properties.insert(key, value);
    return value;
}

QVariant IVImage::propertyNumberForName(const QString &key) const
{
    if (const QVariant edited = edits().iptc.value(key); edited.isValid())
        return numberIn(edited.toString());
    const auto tag = tagOf(*metadata(), key);
    if (!tag || tag->type == KXImageIO::TagType::Ascii)
        return {};
    const KXImageIO::Number number(*tag, 0);
    return valid(KXFractionNumber(number.numerator, number.denominator), number.denominator != 0);
}

QDateTime IVImage::fileDate() const
{
    if (m_cameraFile)
        return m_cameraFile->date();
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path(), error);
    if (error)
        return {};
    const auto since1970 = std::chrono::file_clock::to_sys(time).time_since_epoch();
    return QDateTime::fromMSecsSinceEpoch(std::chrono::floor<std::chrono::milliseconds>(since1970).count());
}

qint64 IVImage::fileSize() const
{
    if (m_cameraFile)
        return m_cameraFile->size();
    std::error_code error;
    const auto size = std::filesystem::file_size(path(), error);
    return error ? 0 : qint64(size);
}

QDateTime IVImage::exifDate() const
{
    for (const char *key :
        {"Exif.Exif.DateTimeOriginal", "Exif.Exif.DateTimeDigitized", "Exif.Image.DateTime"}) {
        if (const QVariant date = propertyForName(key); date.isValid())
            return date.toDateTime();
    }
    return fileFacts()->movieDate;
}

QDateTime IVImage::exifOrFileDate() const
{
    const QDateTime date = exifDate();
    return date.isValid() ? date : fileDate();
}
