#pragma once

#include "Setting.h"
#include "ZoomController.h"

#include <functional>
#include <optional>
#include <utility>

#include <QElapsedTimer>
#include <QPropertyAnimation>
#include <QRect>
#include <QTimer>

class ImageViewCanvas;
class QScreen;
class QWidget;

// Gives a viewer's window its size and place: by the picture, the zoom and the user's settings. A window in
// full screen catches up when the desktop has brought it back; one that is maximized or in a tile stays so.
// Under Wayland no program places its windows: only the sizes hold there.
class ViewerSizing : public QObject {
    Q_OBJECT
public:
    // What the window has to hold.
    struct Content {
        QSize picture; // image pixels; empty while unknown
        QSize around; // what bars and inspector add to the canvas, in points
        QSize toolbar; // with all its buttons
        bool hasInspector = false;
    };

    ViewerSizing(QWidget &window, const ImageViewCanvas &canvas, ZoomController &zoom,
        std::function<Content()> content);

    // Before the window first shows. It may cascade from another one.
    void place(const QWidget *previous);
    void adjustWindowSize(); // to another picture
    void pictureResized();
    // The inspector has come or gone: the canvas stays as it is.
    void widenBy(int points);
    void saveFrame();

private:
    enum class Due { Nothing, Frame, Picture }; // the last one means all

    bool eventFilter(QObject *watched, QEvent *event) override;
    void followWindowState();
    void followSize();
    void noteTileOfReturn();
    void catchUp();
    void followZoom();
    void fitToZoom();
    void fitToPicture();
    bool isClicked() const;
    void fitToCanvas(QSize canvas);
    void moveTo(QRect frame);

    QSizeF pictureSize() const;
    QSize zoomedCanvas(QSize canvas) const;
    QSize room() const;
    QSize allowedSize(QSize window) const;
    const QScreen *activeScreen() const;
    QRect availableScreenSpace() const;
    QRect frame() const;
    QRect centered(QRect frame) const;

    QWidget &m_window;
    const ImageViewCanvas &m_canvas;
    const ZoomController &m_zoom;
    const std::function<Content()> m_content;
    QPropertyAnimation m_animation;
    bool m_isFitted = false; // to its picture, when it opened
    bool m_keepsFrame = false; // for its first picture
    bool m_isPointing = false; // the user, who types at other times
    std::pair<int, int> m_raised; // the height before and since the inspector needed more
    QSize m_picture; // the size that was last adjusted to
    QSize m_size; // the last one known, outside full screen
    QSize m_opened; // the size it first had on the screen
    QElapsedTimer m_sinceResized;
    std::optional<QSize> m_untiledSize; // while the desktop has the window in a tile
    std::optional<QRect> m_windowedFrame; // while in full screen or on the way back
    ZoomController::Choice m_windowedZoom{};
    Due m_due = Due::Nothing; // after that
    QTimer m_return; // while on the way back
    Setting<QByteArray> m_savedFrame{"ImageViewer"};
};
