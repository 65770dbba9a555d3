#include "windowRoom.h"

#include <algorithm>

#include <QApplication>
#include <QMainWindow>
#include <QScreen>
#include <QWidget>

namespace {

constexpr int usualPanels = 64; // their height together

// Those with menus have a frame that the user or their picture has given them.
bool opensAtItsOwnSize(const QWidget &window)
{
    const Qt::WindowType type = window.windowType();
    const bool isFramed = type == Qt::Window || type == Qt::Dialog || type == Qt::Tool;
    const auto *mainWindow = qobject_cast<const QMainWindow *>(&window);
    return isFramed && window.windowState() == Qt::WindowNoState && !(mainWindow && mainWindow->menuWidget());
}

// Qt gives a window no more than two thirds of the screen, which on a small one cuts its texts off.
QSize wantedSize(const QWidget &window)
{
    if (window.testAttribute(Qt::WA_Resized))
        return window.size();
    QSize size = window.size().expandedTo(window.sizeHint()).boundedTo(window.maximumSize());
    if (window.hasHeightForWidth())
        size.setHeight(std::max(window.height(), window.heightForWidth(size.width())));
    return size;
}

void keepOnScreen(QWidget &window)
{
    const QScreen *chosen =
        window.testAttribute(Qt::WA_Moved) ? QGuiApplication::screenAt(window.geometry().center()) : nullptr;
    const QRect room = roomForWindow(chosen ? *chosen : *window.screen());
    window.resize(wantedSize(window).boundedTo(room.size()));
    if (!window.testAttribute(Qt::WA_Moved))
        return; // the desktop finds a place
    if (const QRect frame = frameInside(window.geometry(), room); frame != window.geometry())
        window.setGeometry(frame);
}

} // namespace

QRect freeSpace(const QScreen &screen)
{
    // Wayland doesn't tell what the desktop's panels take.
    const int panels = QGuiApplication::platformName().startsWith("wayland") ? usualPanels : 0;
    return screen.availableGeometry().adjusted(0, 0, 0, -panels);
}

QRect roomForWindow(const QScreen &screen)
{
    return freeSpace(screen).marginsRemoved(desktopFrame);
}

QRect frameInside(QRect frame, const QRect &space)
{
    frame.setSize(frame.size().boundedTo(space.size()));
    frame.moveLeft(std::clamp(frame.left(), space.left(), space.right() + 1 - frame.width()));
    frame.moveTop(std::clamp(frame.top(), space.top(), space.bottom() + 1 - frame.height()));
    return frame;
}

bool restoreFrame(QWidget &window, const QByteArray &saved)
{
    if (!window.restoreGeometry(saved))
        return false;
    const QScreen *under = QGuiApplication::screenAt(window.geometry().center());
    const QScreen &screen = under ? *under : *window.screen();
    if (!freeSpace(screen).contains(window.geometry())) {
        const Qt::WindowStates state = window.windowState();
        window.setWindowState(Qt::WindowNoState); // a maximized one goes back to this frame
        window.setGeometry(frameInside(window.geometry(), roomForWindow(screen)));
        window.setWindowState(state);
    }
    return true;
}

WindowsOnScreen::WindowsOnScreen()
{
    qApp->installEventFilter(this);
}

// The desktop sees the window after this event. When it is the sender, it shows one again that it knows.
bool WindowsOnScreen::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && !event->spontaneous() && watched->isWidgetType()) {
        auto &widget = static_cast<QWidget &>(*watched);
        if (widget.isWindow() && opensAtItsOwnSize(widget))
            keepOnScreen(widget);
    }
    return false;
}
