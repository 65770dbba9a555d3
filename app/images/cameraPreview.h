#pragma once

#include "Picture.h"

#include <memory>
#include <stop_token>

#include <QSize>

class CameraItem;

// What a camera shows of a file without sending it, as large as a box. None when it has nothing.
std::shared_ptr<Picture> cameraPreview(const CameraItem &item, QSize box, const std::stop_token &stop);
