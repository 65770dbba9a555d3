#pragma once

#include "RenderImage.h"

#include <stop_token>

#include <QImage>

// Turns a region of a recipe into pixels. Screen, thumbnails, printing and savers use the same one, from any
// thread.
class Renderer {
public:
    virtual ~Renderer() = default;

    // The region counts in the output's pixels. The format is one of four samples a pixel, of 8, 16 or 32
    // bits; any other throws std::invalid_argument. Any tiling gives the same pixels. A null image when
    // stopped.
    virtual QImage render(const RenderImage &image, const QRect &region, const IVColorSpace &output,
        QImage::Format format = QImage::Format_ARGB32_Premultiplied, std::stop_token stop = {}) const = 0;
};
