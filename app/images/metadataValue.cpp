#include "metadataValue.h"

#include "ExifKey.h"
#include "dateFromIso8601.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include <QRegularExpression>

using KXImageIO::Metadata;

namespace {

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

// Searches look there as well: see describingKeys.
constexpr std::pair<const char *, const char *> cameraKeys[] = {
    {"Exif.IPTC.By-line", "Exif.Image.Artist"},
    {"Exif.IPTC.Caption-Abstract", "Exif.Image.ImageDescription"},
    {"Exif.IPTC.Caption-Abstract", "Exif.Image.UserComment"},
    {"Exif.IPTC.CopyrightNotice", "Exif.Image.Copyright"},
};

QString textOf(const Metadata &metadata, const QString &key)
{
    const auto tag = key.isEmpty() ? nullptr : tagOf(metadata, key);
    return tag ? QString::fromStdString(tag->valueText()) : QString();
}

// Read by hand, since a format asks for the time zone again and again, which holds up all other threads.
QDateTime exifDateOf(const QString &text, const QString &fraction)
{
    constexpr qsizetype dayLength = 10; // "2001:02:03 04:05:06"
    constexpr qsizetype length = 19;
    const double seconds = ("0." + fraction.trimmed()).toDouble();
    if (text.size() == length && text[dayLength] == ' ') {
        const QDate day = QDate::fromString(text.left(dayLength), Qt::ISODate);
        const QTime time = QTime::fromString(text.mid(dayLength + 1), Qt::ISODate);
        if (day.isValid() && time.isValid())
            return clockDate(day, time.addMSecs(std::min(999, int(std::lround(seconds * 1000)))));
    }
    const QDateTime date = text.isEmpty() ? QDateTime() : dateFromIso8601(text).value_or(QDateTime());
    return seconds > 0 && date.isValid() ? date.addMSecs(std::lround(seconds * 1000)) : date;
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
    // Presets write no zone. Without a time that makes sense, the day holds.
    const QTime clock = QTime::fromString(zoned, "HHmmss");
    const QDateTime day(QDate::fromString(date, "yyyyMMdd"), clock.isValid() ? clock : QTime(0, 0), Qt::UTC);
    return dateFromIso8601(date + 'T' + zoned).value_or(day);
}

QVariant valid(const QDateTime &date)
{
    return date.isValid() ? QVariant(date) : QVariant();
}

} // namespace

std::shared_ptr<const KXImageIO::Tag> tagOf(const Metadata &metadata, const QString &key)
{
    try {
        return metadata.getTag(KXImageIO::ExifKey(key.toStdString()));
    } catch (const std::exception &) {
        return nullptr; // there is no such group
    }
}

QVariant metadataValue(const Metadata &metadata, const QString &key)
{
    const QString text = textOf(metadata, key);
    if (const auto date = exifDates.find(key); date != exifDates.end())
        return valid(exifDateOf(text, textOf(metadata, date->second)));
    if (const auto date = iptcDates.find(key); date != iptcDates.end())
        return valid(iptcDateOf(text, textOf(metadata, date->second)));
    return text.isEmpty() ? QVariant() : text;
}

QVariant editedValue(const QVariantMap &texts, const QString &key)
{
    const QVariant text = texts.value(key);
    const auto date = iptcDates.find(key);
    if (date == iptcDates.end() || !text.isValid())
        return text;
    const QDateTime found = iptcDateOf(text.toString(), texts.value(date->second).toString());
    return found.isValid() ? found : text;
}

QDateTime clockDate(QDate day, QTime time)
{
    constexpr int hour = 3600;
    const QDateTime date(day, time);
    return date.isValid() ? date : QDateTime(day, time.addSecs(hour));
}

QVariant numberIn(const QString &text)
{
    static const QRegularExpression number(R"(([-+]?\d*[.,]?\d+)(?:\s*/\s*(\d+))?)");
    const QRegularExpressionMatch match = number.match(text);
    const double divisor = match.hasCaptured(2) ? match.captured(2).toDouble() : 1;
    if (!match.hasMatch() || divisor == 0)
        return {};
    return match.captured(1).replace(',', '.').toDouble() / divisor;
}

QString cameraText(const Metadata &metadata, const QString &key)
{
    for (const auto &[own, cameras] : cameraKeys) {
        if (const QString text = key == QLatin1String(own) ? textOf(metadata, cameras) : QString();
            !text.isEmpty())
            return text;
    }
    return {};
}
