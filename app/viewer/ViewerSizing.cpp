#include "ViewerSizing.h"

#include "DisplayPrefs.h"
#include "ImageViewCanvas.h"
#include "windowRoom.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include <QAbstractButton>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

using Mode = ZoomController::Mode;

namespace {

constexpr QSize smallestWindow(300, 300);
constexpr int leastHeightOfInspector = 600; // it is of no use in less
constexpr QSize usualCanvas(800, 600); // for what has no size
constexpr QPoint cascadeStep(24, 24); // from one window to the next
constexpr std::chrono::milliseconds longestReturn{500}; // from full screen

// Of the desktop's frame around windows. Only one that is on screen can tell, and under KDE's Wayland none.
QMargins frameMargins()
{
    static QMargins known = desktopFrame;
    for (const QWindow *window : QGuiApplication::topLevelWindows()) {
        const bool isPlain = window->type() == Qt::Window && window->windowStates() == Qt::WindowNoState;
        if (isPlain && window->isExposed() && !window->frameMargins().isNull())
            return known = window->frameMargins();
    }
    return known;
}

QSize roundedUp(QSizeF size)
{
    return {int(std::ceil(size.width())), int(std::ceil(size.height()))};
}

// Whether a new window opens as the last one was, instead of fitting its picture.
bool opensAsSaved()
{
    const auto &display = DisplayPrefs::sharedPrefs();
    return display.centerWindowFrame() ? !display.resizeWindowToImageSize() : display.singleWindowPreview();
}

} // namespace

ViewerSizing::ViewerSizing(
    QWidget &window, const ImageViewCanvas &canvas, ZoomController &zoom, std::function<Content()> content)
    : QObject(&window)
    , m_window(window)
    , m_canvas(canvas)
    , m_zoom(zoom)
    , m_content(std::move(content))
    , m_animation(&window, "geometry")
{
    window.setMinimumHeight(smallestWindow.height());
    window.installEventFilter(this);
    m_animation.setEasingCurve(QEasingCurve::OutCubic);
    connect(&zoom, &ZoomController::changed, this, &ViewerSizing::followZoom);
    m_return.setSingleShot(true);
    connect(&m_return, &QTimer::timeout, this, &ViewerSizing::catchUp);
}

// ---- When

void ViewerSizing::place(const QWidget *previous)
{
    const auto &display = DisplayPrefs::sharedPrefs();
    m_keepsFrame = opensAsSaved() && restoreFrame(m_window, m_savedFrame());
    if (m_keepsFrame) {
        // Both mean the screen that the user has chosen.
        if (display.centerWindowFrame() || display.defaultFullscreenPreview())
            moveTo(centered(frame()));
    } else {
        m_window.setScreen(display.selectedPreviewScreen());
        // Higher than any, since a window that shrinks keeps its top.
        const QRect space = availableScreenSpace();
        m_window.setGeometry(
            QRect(previous ? previous->geometry().topLeft() + cascadeStep : space.topLeft(), space.size()));
        if (pictureSize().isEmpty())
            fitToCanvas(usualCanvas);
        else
            fitToPicture();
    }
    m_isFitted = !m_keepsFrame && !display.maximizeImageWindow();
    if (display.maximizeImageWindow())
        m_window.setWindowState(Qt::WindowMaximized);
    m_size = m_window.size();
}

void ViewerSizing::pictureResized()
{
    if (m_content().picture != m_picture)
        adjustWindowSize();
}

void ViewerSizing::adjustWindowSize()
{
    m_picture = m_content().picture;
    if (std::exchange(m_keepsFrame, false) || !DisplayPrefs::sharedPrefs().resizeWindowToImageSize())
        return;
    if (m_windowedFrame)
        m_due = Due::Picture;
    else
        fitToPicture();
}

void ViewerSizing::followZoom()
{
    if (!m_windowedFrame)
        fitToZoom();
}

void ViewerSizing::widenBy(int points)
{
    QSize size = this->frame().size() + QSize(points, 0);
    if (const auto [before, since] = std::exchange(m_raised, {}); size.height() == since)
        size.setHeight(before);
    const QRect frame(this->frame().topLeft(), allowedSize(size));
    if (frame.height() > size.height())
        m_raised = {size.height(), frame.height()};
    if (m_windowedFrame) {
        m_windowedFrame = frame;
        m_due = std::max(m_due, Due::Frame);
    } else {
        moveTo(frame);
    }
}

void ViewerSizing::saveFrame()
{
    if (!m_windowedFrame)
        m_savedFrame.set(m_window.saveGeometry());
}

bool ViewerSizing::eventFilter(QObject *watched, QEvent *event)
{
    // The desktop's window gets what any widget in it does.
    if (watched != &m_window) {
        if (event->type() == QEvent::Expose && m_opened.isEmpty()) {
            // Only now the desktop tells how wide its frame is, and Wayland a fractional scale.
            if (m_isFitted && !m_windowedFrame)
                fitToPicture();
            m_opened = m_window.size();
        }
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress)
            m_isPointing = event->type() == QEvent::MouseButtonPress;
        return false;
    }
    if (event->type() == QEvent::Show)
        m_window.windowHandle()->installEventFilter(this);
    if (event->type() == QEvent::WindowStateChange)
        followWindowState();
    if (event->type() == QEvent::Resize) {
        followSize();
        // The desktop's answer. More of it may be on its way.
        if (m_return.isActive())
            m_return.start(0);
    }
    return false;
}

void ViewerSizing::followWindowState()
{
    if (!m_window.isFullScreen()) {
        if (m_windowedFrame && !m_return.isActive())
            m_return.start(longestReturn);
        return;
    }
    m_return.stop();
    if (m_windowedFrame)
        return;
    m_windowedFrame = m_window.normalGeometry();
    m_windowedZoom = m_zoom.choice();
    m_animation.stop();
}

// Qt doesn't pass on which windows are in a tile. But a tile gives the window its size at once and lets it go
// at once, and an edge that the user drags begins with less. What comes soon after another size is a part
// of the same drag, or X11's answer to the window's own wish.
void ViewerSizing::followSize()
{
    constexpr int rest = 300; // milliseconds
    constexpr int longestFirstStep = 100;
    if (m_windowedFrame || m_window.isMaximized() || !m_window.isVisible())
        return;
    const QSize before = std::exchange(m_size, m_window.size());
    const QSize step = m_size - before;
    const bool isFirstStep = !m_sinceResized.isValid() || m_sinceResized.elapsed() > rest;
    m_sinceResized.start();
    const int length = std::max(std::abs(step.width()), std::abs(step.height()));
    if (m_size == m_untiledSize)
        m_untiledSize.reset();
    else if (!m_untiledSize && isFirstStep && length > longestFirstStep)
        m_untiledSize = before;
}

// Where the window was in no tile before, or opened in full screen. One whose size the desktop leaves to it
// may still be as large as the screen.
void ViewerSizing::noteTileOfReturn()
{
    if (QGuiApplication::platformName() == "xcb" || m_window.isMaximized())
        return;
    const QSize before = std::exchange(m_size, m_window.size());
    if (!m_untiledSize && m_size != before && m_size != m_window.screen()->size())
        m_untiledSize = before;
}

// A size that the window takes before the desktop has given it back its own would be lost, or painted in
// part.
void ViewerSizing::catchUp()
{
    noteTileOfReturn();
    const Due due = std::exchange(m_due, Due::Nothing);
    if (due == Due::Frame)
        moveTo(frame());
    if (due == Due::Picture)
        fitToPicture();
    else if (m_zoom.choice() != m_windowedZoom)
        fitToZoom();
    m_windowedFrame.reset();
}

// ---- How large

// Points, at actual size.
QSizeF ViewerSizing::pictureSize() const
{
    const QSizeF pixels = m_content().picture;
    return DisplayPrefs::sharedPrefs().usingDisplayResolution() ? pixels / m_window.devicePixelRatioF()
                                                                : pixels;
}

// For the canvas.
QSize ViewerSizing::room() const
{
    return availableScreenSpace().size() - m_content().around;
}

QSize ViewerSizing::allowedSize(QSize window) const
{
    const Content content = m_content();
    return window.expandedTo(smallestWindow)
        .expandedTo({content.toolbar.width(), content.hasInspector ? leastHeightOfInspector : 0})
        .boundedTo(availableScreenSpace().size());
}

// What the zoom makes of a canvas.
QSize ViewerSizing::zoomedCanvas(QSize canvas) const
{
    const QSizeF picture = pictureSize();
    const QSize fitted = picture.scaled(canvas, Qt::KeepAspectRatio).toSize();
    switch (m_zoom.mode()) {
    case Mode::Scale:
        return m_canvas.sizeWithBars(roundedUp(picture * m_zoom.scaleFactor()), room());
    case Mode::Fit:
        return fitted.boundedTo(roundedUp(picture));
    case Mode::FitScreen:
        return fitted;
    case Mode::FillScreen:
        break;
    }
    return room();
}

void ViewerSizing::fitToZoom()
{
    if (DisplayPrefs::sharedPrefs().resizeWindowToImageZoom() && !pictureSize().isEmpty())
        fitToCanvas(zoomedCanvas(frame().size() - m_content().around));
}

void ViewerSizing::fitToPicture()
{
    const QSizeF picture = pictureSize();
    if (picture.isEmpty())
        return;
    const QSize whole = roundedUp(picture).boundedTo(picture.scaled(room(), Qt::KeepAspectRatio).toSize());
    const bool isFitted = m_zoom.mode() == Mode::Fit || m_zoom.mode() == Mode::FitScreen;
    const bool followsZoom = !isFitted && DisplayPrefs::sharedPrefs().resizeWindowToImageZoom();
    fitToCanvas(followsZoom ? zoomedCanvas(whole) : whole);
}

// ---- Where

const QScreen *ViewerSizing::activeScreen() const
{
    if (!m_window.isVisible())
        return DisplayPrefs::sharedPrefs().selectedPreviewScreen();
    // Full screen may cover others than the one that the window returns to.
    const QScreen *home = m_windowedFrame ? QGuiApplication::screenAt(m_windowedFrame->center()) : nullptr;
    return home ? home : m_window.screen();
}

QRect ViewerSizing::availableScreenSpace() const
{
    QRect space = freeSpace(*activeScreen()).marginsRemoved(frameMargins());
    // Wayland's desktops open a window in the middle, and leave its corner there when it grows.
    if (!m_opened.isEmpty() && QGuiApplication::platformName().startsWith("wayland")) {
        const QSize beyondCorner = (space.size() + m_opened) / 2;
        space.setSize(beyondCorner.expandedTo(frame().size()).boundedTo(space.size()));
    }
    return space;
}

// Without the desktop's frame. Where the window is going, if it is on its way.
QRect ViewerSizing::frame() const
{
    if (m_animation.state() == QAbstractAnimation::Running)
        return m_animation.endValue().toRect();
    return m_windowedFrame.value_or(m_window.geometry());
}

// Somewhat above the middle, which is where the eye takes it to be.
QRect ViewerSizing::centered(QRect frame) const
{
    frame.moveCenter(availableScreenSpace().center());
    return frame.translated(0, -frameMargins().top() - m_content().toolbar.height());
}

// On one of the window's buttons, where the pointer still is.
bool ViewerSizing::isClicked() const
{
    const QPoint pointer = m_window.mapFromGlobal(QCursor::pos());
    return m_isPointing && qobject_cast<const QAbstractButton *>(m_window.childAt(pointer));
}

void ViewerSizing::fitToCanvas(QSize canvas)
{
    const QRect before = frame();
    QRect frame(before.topLeft(), allowedSize(canvas + m_content().around));
    // The next click is meant for the same button.
    if (isClicked())
        frame.setSize((frame & availableScreenSpace()).size().expandedTo(allowedSize({})));
    else if (DisplayPrefs::sharedPrefs().centerWindowFrame())
        frame = centered(frame);
    else if (frame.height() > before.height())
        frame.moveBottom(before.bottom());
    moveTo(frame);
}

void ViewerSizing::moveTo(QRect frame)
{
    const auto &display = DisplayPrefs::sharedPrefs();
    frame = frameInside(frame, availableScreenSpace());
    m_animation.stop();
    if (m_window.isMaximized() || m_untiledSize)
        return;
    m_size = frame.size();
    if (QGuiApplication::platformName() == "xcb")
        m_sinceResized.start();
    if (m_window.isVisible() && display.maximizeImageWindow()) {
        m_window.showMaximized();
    } else if (m_window.isVisible() && display.animateWindowFrame() && !m_windowedFrame) {
        m_animation.setStartValue(m_window.geometry());
        m_animation.setEndValue(frame);
        m_animation.start();
    } else {
        m_window.setGeometry(frame);
    }
}
