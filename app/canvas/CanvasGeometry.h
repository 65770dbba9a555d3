#pragma once

#include "ZoomController.h"

#include <QRect>
#include <QSizeF>

// Where a picture appears in a view. Lengths are device pixels.
class CanvasGeometry {
public:
    struct View {
        QSize size; // with the room for scroll bars
        int barWidth = 0; // 0 where there are none
        double actualSize = 1; // device pixels an image pixel at a zoom of 1
        bool isDocument = false; // pages have no size of their own, and are read from the top down
        bool fitsEnlarged = false; // a movie in full screen
    };

    // A thin strip or a small selection is not enlarged beyond this to fill a view.
    static constexpr double largestZoom = 32;

    CanvasGeometry() = default;
    // The picture stands in the middle; one that fills the view shows its beginning.
    CanvasGeometry(QSize picture, const View &view, ZoomController::Mode mode, double zoom);

    // The same picture after a change of zoom or view. The anchor stays where it is in the picture as far as
    // the edges allow; without one, what was in the middle stays there.
    CanvasGeometry next(
        const View &view, ZoomController::Mode mode, double zoom, std::optional<QPointF> anchor) const;
    // Another picture, scrolled as far as this one: so that two can be compared.
    CanvasGeometry next(QSize picture, const View &view, ZoomController::Mode mode, double zoom) const;

    double scale() const { return m_scale; } // device pixels an image pixel
    QSize viewSize() const { return m_viewSize; } // without scroll bars
    bool hasHorizontalBar() const { return m_hasHorizontalBar; }
    bool hasVerticalBar() const { return m_hasVerticalBar; }

    // The whole picture.
    QRect placement() const;
    bool canScroll() const;
    // How far the picture's top left corner can go out of view.
    QSize scrollRange() const;
    QPoint scrollPosition() const;
    void scrollTo(QPointF position);

private:
    void fill(const View &view);
    void chooseBars(QSizeF size, const View &view);
    void setBars(bool horizontal, bool vertical, const View &view);
    void stayInside();
    QPointF middle() const { return {m_viewSize.width() / 2.0, m_viewSize.height() / 2.0}; }

    QSize m_picture; // image pixels
    ZoomController::Mode m_mode = ZoomController::Mode::Scale;
    double m_scale = 0;
    QSize m_viewSize;
    bool m_hasHorizontalBar = false;
    bool m_hasVerticalBar = false;
    QSize m_size;
    // Of the picture's top left corner. Kept with fractions, so that zooming in and out again by many steps
    // comes back to the same place.
    QPointF m_offset;
};
