#pragma once

#include <QCursor>

class QMouseEvent;
class QPainter;

// What the pointer does on one canvas. Positions are points of its viewport.
class CanvasTool {
public:
    CanvasTool() = default;
    virtual ~CanvasTool() = default;
    CanvasTool(const CanvasTool &) = delete;
    CanvasTool &operator=(const CanvasTool &) = delete;

    // Of the left button. The pointer also moves while that is up.
    virtual void press(const QMouseEvent &) { }
    virtual void move(const QMouseEvent &) { }
    virtual void release(const QMouseEvent &) { }
    virtual QCursor cursor() const = 0;
    virtual void paint(QPainter &) const { } // over the picture

    // The picture was zoomed or scrolled under the pointer, or another one has taken its place.
    virtual void pictureMoved() { }
    virtual void pictureReplaced() { }
};
