#pragma once

#include "IVImage.h"

#include <QMimeData>

// Dragged images of a camera. They are no files yet, so other programs get nothing.
class CameraDrag : public QMimeData {
public:
    explicit CameraDrag(ImageList dragged)
        : images(std::move(dragged))
    {
        setData("org.vosk.vosk.private.VoskCameraPboardType", {});
    }

    const ImageList images;
};
