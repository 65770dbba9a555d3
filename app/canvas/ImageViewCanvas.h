#pragma once

#include "CanvasBackground.h"
#include "CanvasGeometry.h"
#include "IVImageDrawable.h"
#include "KeyScroller.h"
#include "WheelSteps.h"

#include <memory>

#include <QAbstractScrollArea>
#include <QTimer>

// Shows one image, as large as its zoom controller says, and lets the user move it and pick colours.
class ImageViewCanvas : public QAbstractScrollArea {
    Q_OBJECT
public:
    enum class Tool { Hand, ColorPicker };

    explicit ImageViewCanvas(ZoomController &zoom, QWidget *parent = nullptr);
    ~ImageViewCanvas() override;

    // What is loaded of the image. The one before stays until this one is sharp, which takes a moment.
    // Without a picture, the canvas says that the image can't be shown. What is on screen already stays as it
    // is.
    void setImage(const std::shared_ptr<IVImage> &image);
    const std::shared_ptr<IVImage> &image() const { return m_image; }
    IVImageDrawable *drawable() const { return m_drawable.get(); }

    void setTool(Tool tool);
    Tool tool() const { return m_tool; }
    // The colours and habits of a full screen.
    void setFullscreen(bool fullscreen);
    void setHasScrollBars(bool has); // a full screen never has

    // Of all canvases of the zoom controller, this one's scale counts from now on.
    void leadZoom();
    void zoomBy(int steps, QPointF point); // a point of the screen
    // Scrolls while an arrow key is held, and to the ends by page keys. Answers whether the key, pressed or
    // released, was meant for that.
    bool keyScroll(const QKeyEvent &event);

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
    // The left button is down.
    struct Drag {
        QPointF start; // points
        QPointF pointer;
        QPointF held; // the place in the picture under the pointer, in device pixels
        bool isSecondClick;
    };

    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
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

    std::unique_ptr<IVImageDrawable> makeDrawable(const std::shared_ptr<IVImage> &image);
    void drawableReady(const IVImageDrawable *drawable);
    void prepareNext();
    void showNext();

    CanvasGeometry::View view(const IVImageDrawable *drawable) const;
    CanvasGeometry geometryOf(const IVImageDrawable *drawable) const;
    bool hasScrollBars() const { return m_hasScrollBars && !m_isFullscreen; }
    void layOut(ZoomController::Anchor anchor = {});
    void applyGeometry(const CanvasGeometry &geometry);
    void tellScale();
    void scrollBy(QPointF distance);
    void scrollTo(QPointF position);
    QPointF devicePoint(QPointF point) const;

    void paintDrawable(QPainter &painter, IVImageDrawable &drawable, const CanvasGeometry &geometry) const;
    void paintPicture(QPainter &painter) const;
    void paintFailure(QPainter &painter) const;
    void holdPicture();
    void hidePointer();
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
    bool m_hasScrollBars = true;
    CanvasBackground m_background{*viewport()};
    QTimer m_pointerRest;
    std::optional<Drag> m_drag;
    WheelSteps m_wheel;
    QPointF m_wheelCorrection; // points
    KeyScroller m_keyScroller{[this](QPointF distance) { scrollBy(distance); }};
};
