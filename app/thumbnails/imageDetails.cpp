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

QStringList imageDetails(const IVImage &image)
{
    QStringList lines{QLocale().toString(image.fileDate(), QLocale::ShortFormat),
        image.propertyForName(IVImagePixelSizePropKey).toString(), exposure(image)};
    lines.removeAll(QString());
    return {lines.join('\n')};
}
