#pragma once

#include "CanvasTool.h"

#include <optional>

#include <QLineF>

class CanvasTools;
class ImageViewCanvas;

// Turns the picture so that a line drawn on it becomes level or upright, whichever is nearer. Then the
// selection tool is back.
class StraightenTool : public CanvasTool {
public:
    StraightenTool(const ImageViewCanvas &canvas, CanvasTools &tools);

    void press(const QMouseEvent &event) override;
    void move(const QMouseEvent &event) override;
    void release(const QMouseEvent &event) override;
    QCursor cursor() const override { return Qt::CrossCursor; }
    void paint(QPainter &painter) const override;

private:
    const ImageViewCanvas &m_canvas;
    CanvasTools &m_tools;
    std::optional<QLineF> m_line;
};
