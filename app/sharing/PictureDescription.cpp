#include "PictureDescription.h"

#include "IVImage.h"

#include <QFileInfo>

PictureDescription PictureDescription::of(const IVImage &image)
{
    PictureDescription description{image.propertyForName("Exif.IPTC.Headline").toString(),
        image.propertyForName("Exif.IPTC.Caption-Abstract").toString(), image.facts().edits.keywords};
    if (description.title.isEmpty())
        description.title = QFileInfo(image.name()).completeBaseName();
    if (image.kind() == IVImage::Kind::Movie)
        description.options["content_type"] = "3";
    return description;
}

PictureDescription PictureDescription::completedBy(QVariantMap accountInfo, const QVariantMap &chosen) const
{
    accountInfo.insert(options);
    accountInfo.insert(chosen);
    return {title, caption, tags, accountInfo};
}
