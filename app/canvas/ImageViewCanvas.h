#pragma once

#include "CanvasGeometry.h"
#include "IVImageDrawable.h"
#include "WheelSteps.h"

#include <memory>

#include <QAbstractScrollArea>
#include <QElapsedTimer>
#include <QTimer>

// Shows one image, as large as its zoom controller says, and lets the user move it and pick colours.
class ImageViewCanvas : public QAbstractScrollArea {
    Q_OBJECT
public:
    enum class Tool { Hand, ColorPicker };

    explicit ImageViewCanvas(ZoomController &zoom, QWidget *parent = nullptr);
    ~ImageViewCanvas() override;

    // What is loaded of the image. The one before stays until this one is sharp, which takes a moment.
    // Without a picture, the canvas says that the image can't be shown.
    void setImage(const std::shared_ptr<IVImage> &image);
    const std::shared_ptr<IVImage> &image() const { return m_image; }
    IVImageDrawable *drawable() const { return m_drawable.get(); }

    void setTool(Tool tool);
    Tool tool() const { return m_tool; }
    // The colours and habits of a full screen.
    void setFullscreen(bool fullscreen);

    // The size of a canvas that shows as much of a picture as there is room for. Points.
    QSize sizeWithBars(QSize picture, QSize room) const;
    // Points of the canvas. None outside the picture.
    std::optional<QPoint> pixelAt(QPointF point) const;

    // Movies and documents don't animate.
    void startStopAnimation();

Q_SIGNALS:
    void imageDisplayed(); // another image is on screen
    void pictureResized(); // by edits, or as it loads
    void doubleClicked();
    void pixelColor(const QColor &color); // under the pointer, while colours are picked
    void selectedPixelColor(const QColor &color); // that is the end of it

private:
    bool viewportEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

    std::unique_ptr<IVImageDrawable> makeDrawable(const std::shared_ptr<IVImage> &image);
    void drawableReady(const IVImageDrawable *drawable);
    void prepareNext();
    void showNext();

    CanvasGeometry::View view() const;
    void layOut(ZoomController::Anchor anchor = {});
    void applyGeometry(const CanvasGeometry &geometry);
    void scrollBy(QPointF distance);
    void scrollTo(QPointF position);
    // Scrolls while an arrow key is held; answers whether the key was meant for that.
    bool keyScroll(const QKeyEvent &event);
    void keepScrolling();
    QPointF devicePoint(QPointF point) const;

    void updateBackground();
    void paintFailure(QPainter &painter) const;
    void showPointer();
    void updateCursor();
    QColor colorAt(QPointF point) const;

    ZoomController &m_zoom;
    std::shared_ptr<IVImage> m_image;
    std::unique_ptr<IVImageDrawable> m_drawable;
    CanvasGeometry m_geometry;
    bool m_isLayingOut = false;

    std::shared_ptr<IVImage> m_nextImage;
    std::unique_ptr<IVImageDrawable> m_next; // drawn out of sight
    QTimer m_patience;

    Tool m_tool = Tool::Hand;
    bool m_isFullscreen = false;
    QTimer m_pointerRest;
    QBrush m_background;
    std::optional<QPointF> m_drag; // the place in the picture that the pointer holds, in device pixels

    WheelSteps m_wheel;
    int m_heldKey = 0;
    bool m_isHeldWithShift = false;
    QTimer m_scrolling;
    QElapsedTimer m_clock;
};
