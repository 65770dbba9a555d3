#include "cameraPreview.h"

#include "CameraItem.h"
#include "StillPicture.h"

#include <QImage>

std::shared_ptr<Picture> cameraPreview(const CameraItem &item, QSize box, const std::stop_token &stop)
{
    const QImage preview = QImage::fromData(item.preview(stop));
    if (preview.isNull())
        return nullptr;
    const QImage scaled = preview.scaled(box, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return std::make_shared<StillPicture>(scaled, scaled.size(), 1);
}
