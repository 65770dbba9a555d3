#pragma once

#include <QMargins>
#include <QObject>
#include <QRect>

class QByteArray;
class QScreen;
class QWidget;

constexpr QMargins desktopFrame(4, 34, 4, 6); // at most, around a window

// What a screen leaves to windows besides the desktop's own panels.
QRect freeSpace(const QScreen &screen);
// What a window may fill of that, inside the frame that the desktop draws around it.
QRect roomForWindow(const QScreen &screen);
// The frame, moved and as far as needed made smaller to lie in a space.
QRect frameInside(QRect frame, const QRect &space);

// What QWidget::saveGeometry has kept, also when the screen was larger then. False when it can't be restored.
bool restoreFrame(QWidget &window, const QByteArray &saved);

// No dialog or window without menus opens larger than its screen, or beyond an edge of it, as long as this
// lives. What gives way on a small screen is up to the window's layout.
class WindowsOnScreen : public QObject {
public:
    WindowsOnScreen();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
