#pragma once

#include <QObject>
#include <QRect>

class QScreen;

// What a screen leaves to windows besides the desktop's own panels.
QRect freeSpace(const QScreen &screen);
// What a window may fill of that, inside the frame that the desktop draws around it.
QRect roomForWindow(const QScreen &screen);

// No dialog or window without menus opens larger than its screen, or beyond an edge of it, as long as this
// lives. What gives way on a small screen is up to the window's layout.
class WindowsOnScreen : public QObject {
public:
    WindowsOnScreen();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
