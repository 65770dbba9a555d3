#include "imageDetails.h"

#include "IVImage.h"
#include "ImageProperties.h"

#include <QLocale>

namespace {

QString exposure(const IVImage &image)
{
    struct Part {
        QString key;
        QString caption;
    };
    static const Part parts[] = {
        {"Exif.Exif.ISOSpeedRatings", "ISO %1"},
        {"Exif.Exif.ExposureTime", "%1 s"},
        {"Exif.Exif.FNumber", "f/%1"},
        {"Exif.Exif.ExposureBiasValue", "%1 EV"},
    };
    QStringList found;
    for (const Part &part : parts) {
        if (const QString value = image.propertyForName(part.key).toString(); !value.isEmpty())
            found.append(part.caption.arg(value));
    }
    return found.join("  ");
}

} // namespace

QString shortDateText(const QDateTime &date)
{
    const QLocale locale;
    QString time = locale.timeFormat(QLocale::ShortFormat);
    if (!time.contains("ss"))
        time.replace("mm", time.contains(".mm") ? "mm.ss" : "mm:ss");
    return locale.toString(date, locale.dateFormat(QLocale::ShortFormat) + ' ' + time);
}

QStringList imageDetails(const IVImage &image)
{
    QStringList lines{shortDateText(image.fileDate()),
        image.propertyForName(IVImagePixelSizePropKey).toString(), exposure(image)};
    lines.removeAll(QString());
    return {lines.join('\n')};
}
