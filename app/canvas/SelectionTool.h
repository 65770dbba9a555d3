#pragma once

#include "CanvasTool.h"

#include <optional>

#include <QRect>

class CanvasTools;
class ImageViewCanvas;

// Draws, moves and resizes the selection. A double click zooms to it.
class SelectionTool : public CanvasTool {
public:
    SelectionTool(ImageViewCanvas &canvas, CanvasTools &tools);

    void press(const QMouseEvent &event) override;
    void move(const QMouseEvent &event) override;
    void release(const QMouseEvent &event) override;
    QCursor cursor() const override { return m_cursor; }
    void paint(QPainter &painter) const override;
    void pictureReplaced() override { m_drag.reset(); }

private:
    struct Drag {
        QPointF start; // image pixels, since the picture may be scrolled meanwhile
        QPointF pressed; // points
        QRect rect; // none: a new one is drawn
        Qt::Edges handle; // none: it is moved
        bool isSecondClick;
        bool hasMoved = false;
    };

    QRect selection() const;
    QRectF selectionInView() const;
    bool canMoveFrom(QPointF point) const;
    QPointF inPicture(QPointF point) const;
    QRect dragged(const QMouseEvent &event) const;
    QCursor cursorAt(QPointF point) const;
    QString hint() const;

    ImageViewCanvas &m_canvas;
    CanvasTools &m_tools;
    std::optional<Drag> m_drag;
    QCursor m_cursor = Qt::CrossCursor;
};
