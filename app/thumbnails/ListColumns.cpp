#include "ListColumns.h"

#include "BrowserPrefs.h"
#include "ImageProperties.h"
#include "KXSizeFormatter.h"
#include "imageDetails.h"

#include <array>

namespace {

QString sizeText(const IVImage &image)
{
    return KXSizeFormatter::string(image.fileSize());
}

QString dateText(const IVImage &image)
{
    return BrowserPrefs::sharedPrefs().standardDate(image.fileDate());
}

QString exifDateText(const IVImage &image)
{
    const QDateTime date = image.exifDate();
    return date.isValid() ? BrowserPrefs::sharedPrefs().standardDate(date) : QString();
}

QString keywordsText(const IVImage &image)
{
    return image.facts().edits.keywords.join(", ");
}

template <const char *Key> QString property(const IVImage &image)
{
    return image.propertyForName(Key).toString();
}

constexpr char exposureTime[] = "Exif.Exif.ExposureTime";
constexpr char exposureBias[] = "Exif.Exif.ExposureBiasValue";
constexpr char iso[] = "Exif.Exif.ISOSpeedRatings";
constexpr char focalLength[] = "Exif.Exif.FocalLength";
constexpr char model[] = "Exif.Image.Model";
constexpr char latitude[] = "Exif.GPS.GPSLatitude";
constexpr char longitude[] = "Exif.GPS.GPSLongitude";

} // namespace

std::span<const ListColumn> ListColumn::all()
{
    using enum SortKey;
    static const std::array<ListColumn, 19> columns{{
        {"Thumbnail", 240, SortKey::Name, nullptr, true},
        {"Name", 160, SortKey::Name, nullptr, false},
        {"File Size", 100, Size, sizeText, true},
        {"Date", 200, FileDate, dateText, true},
        {"Rating", 116, SortKey::Rating, nullptr, true},
        {"Flag", 36, SortKey::Flag, nullptr, true},
        {"Pixel size", 100, PixelSize, property<IVImagePixelSizeLitePropKey>, true, "Pixel Size"},
        {"AspectRatio", 92, AspectRatio, property<IVImagePixelAspectRatioPropKey>, true, "Aspect Ratio"},
        {"Aperture", 65, FNumber, apertureText, true},
        {"Exposure Time", 104, ExposureTime, property<exposureTime>, true},
        {"Exposure Bias", 104, ExposureBias, property<exposureBias>, false},
        {"ISO", 50, ISO, property<iso>, true},
        {"Focal Length", 92, FocalLength, property<focalLength>, true},
        {"Model", 120, Model, property<model>, true},
        {"Exif Date", 200, ExifDate, exifDateText, true},
        {"Kind", 100, Type, [](const IVImage &image) { return image.localizedUTI(); }, true},
        {"Latitude", 100, Latitude, property<latitude>, false},
        {"Longitude", 100, Longitude, property<longitude>, false},
        {"Keywords", 100, Keywords, keywordsText, false},
    }};
    return columns;
}

QStringList ListColumn::texts(const IVImage &image)
{
    QStringList texts;
    for (const ListColumn &column : all())
        texts.append(column.text ? column.text(image) : QString());
    return texts;
}

QStringList ListColumn::shown()
{
    if (const QStringList chosen = BrowserPrefs::sharedPrefs().listviewColumns(); !chosen.isEmpty())
        return chosen;
    QStringList identifiers;
    for (const ListColumn &column : all()) {
        if (column.isDefault)
            identifiers.append(column.identifier);
    }
    return identifiers;
}
