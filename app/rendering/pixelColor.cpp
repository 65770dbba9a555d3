#include "pixelColor.h"

#include "IVColorSpace.h"

QColor pixelColor(RenderImage image, QPoint pixel, const Renderer &renderer)
{
    image.geometry.scale = 1;
    const QImage drawn =
        renderer.render(image, QRect(pixel, QSize(1, 1)), *IVColorSpace::sRGB(), QImage::Format_RGBA8888);
    const QColor color = drawn.pixelColor(0, 0);
    return color.alpha() > 0 ? color : QColor();
}
