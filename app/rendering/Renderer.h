#pragma once

#include "RenderImage.h"

#include <stop_token>

#include <QImage>

// Turns a region of a recipe into pixels. Screen, thumbnails, printing and savers use the same one, from any
// thread.
class Renderer {
public:
    virtual ~Renderer() = default;

    // The region counts in the output's pixels. The format is RGBA8888 (straight) or premultiplied ARGB32, 16
    // bits or float a sample, as asked for. Any tiling gives the same pixels. A null image when stopped.
    virtual QImage render(const RenderImage &image, const QRect &region, const IVColorSpace &output,
        QImage::Format format = QImage::Format_ARGB32_Premultiplied, std::stop_token stop = {}) const = 0;
};
