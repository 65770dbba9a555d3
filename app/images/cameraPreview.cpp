#include "cameraPreview.h"

#include "CameraItem.h"
#include "FileFacts.h"
#include "Metadata.h"
#include "StillPicture.h"

#include <QImage>

namespace {

int orientationIn(const QByteArray &exif)
{
    KXImageIO::Metadata metadata;
    metadata.readExifProfile({reinterpret_cast<const uint8_t *>(exif.data()), size_t(exif.size())});
    return FileFacts(metadata).orientation;
}

} // namespace

std::shared_ptr<Picture> cameraPreview(const CameraItem &item, QSize box, const std::stop_token &stop)
{
    const CameraItem::Preview preview = item.preview(stop);
    const QImage picture = QImage::fromData(preview.picture);
    if (picture.isNull())
        return nullptr;
    const int orientation = orientationIn(preview.exif);
    const bool isOnSide = orientation >= 5;
    const QImage scaled =
        picture.scaled(isOnSide ? box.transposed() : box, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return std::make_shared<StillPicture>(scaled, scaled.size(), orientation);
}
