#include "OwnValues.h"

#include <algorithm>

#include "ExifKey.h"
#include "Metadata.h"
#include "keywords.h"

using KXImageIO::Metadata;

OwnValues OwnValues::of(const Metadata &metadata)
{
    const auto rating = metadata.getTag(Metadata::ImageIO, Metadata::Rating);
    const auto words = metadata.getTag(KXImageIO::ExifKey("Exif.IPTC.Keywords"));
    return {
        .rating = rating ? std::clamp(int(rating->integer()), 0, 5) : 0,
        .keywords = words ? withoutDuplicates(IVTokenizeString(QString::fromStdString(words->valueText())))
                          : QStringList(),
    };
}
