#pragma once

#include "CanvasTool.h"
#include "PickedColor.h"

#include <optional>

class CanvasTools;
class ImageViewCanvas;

// Tells the colour under the pointer, until one is clicked.
class PickerTool : public CanvasTool {
public:
    PickerTool(const ImageViewCanvas &canvas, CanvasTools &tools);

    void move(const QMouseEvent &event) override;
    void release(const QMouseEvent &event) override;
    QCursor cursor() const override { return Qt::CrossCursor; }

private:
    std::optional<PickedColor> colorAt(QPointF point) const;

    const ImageViewCanvas &m_canvas;
    CanvasTools &m_tools;
};
