#pragma once

#include "CanvasTool.h"

#include <optional>

#include <QPointF>

class ImageViewCanvas;

// Drags the picture, and tells the canvas of double clicks.
class HandTool : public CanvasTool {
public:
    explicit HandTool(ImageViewCanvas &canvas);

    void press(const QMouseEvent &event) override;
    void move(const QMouseEvent &event) override;
    void release(const QMouseEvent &event) override;
    QCursor cursor() const override;
    void pictureMoved() override;
    void pictureReplaced() override { m_drag.reset(); }

private:
    struct Drag {
        QPointF start;
        QPointF pointer;
        QPointF held; // the place in the picture under the pointer, in device pixels
        bool isSecondClick;
    };

    ImageViewCanvas &m_canvas;
    std::optional<Drag> m_drag;
    quint64 m_pressTime = 0;
};
