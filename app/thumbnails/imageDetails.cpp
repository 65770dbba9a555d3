#include "imageDetails.h"

#include "IVImage.h"
#include "ImageProperties.h"
#include "shownText.h"
#include "text.h"
#include "timeFormat.h"

#include <utility>

#include <QLocale>

namespace {

QString exposure(const IVImage &image)
{
    const auto property = [&image](
                              const char *key) { return shownText(image.propertyForName(key).toString()); };
    const std::pair<QString, QString> parts[] = {
        {"ISO %1", property("Exif.Exif.ISOSpeedRatings")},
        {"%1 s", property("Exif.Exif.ExposureTime")},
        {"f/%1", property(IVImageAperturePropKey)},
        {"%1 EV", property("Exif.Exif.ExposureBiasValue")},
    };
    QStringList found;
    for (const auto &[caption, value] : parts) {
        if (!value.isEmpty())
            found.append(caption.arg(value));
    }
    return found.join("  ");
}

} // namespace

QString shortDateText(const QDateTime &date)
{
    const QLocale locale;
    QString time = timeFormat();
    if (!time.contains("ss"))
        time.replace("mm", time.contains(".mm") ? "mm.ss" : "mm:ss");
    QString day = locale.dateFormat(QLocale::ShortFormat);
    if (!day.contains("yyyy"))
        day.replace("yy", "yyyy");
    return locale.toString(date, day + ' ' + time);
}

QString ratingInWords(const Edits &edits)
{
    QStringList words;
    if (edits.rating > 0)
        words.append(edits.rating == 1 ? text("1 star") : text("%1 stars", {QString::number(edits.rating)}));
    if (edits.flagged)
        words.append(text("Flagged"));
    return words.join(", ");
}

QStringList imageDetails(const IVImage &image)
{
    QStringList lines{shortDateText(image.fileDate()),
        image.propertyForName(IVImagePixelSizePropKey).toString(), exposure(image)};
    lines.removeAll(QString());
    return {lines.join('\n')};
}
