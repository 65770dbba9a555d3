#include "endStartupNotice.h"

#include <QGuiApplication>
#include <QWindow>

// Under X11, Qt tells the desktop with the first window, of whatever kind. Under Wayland, the window that
// comes to the front tells it.
void endStartupNotice()
{
    if (QGuiApplication::platformName() != "xcb")
        return;
    QWindow window;
    window.setFlags(Qt::ToolTip);
    window.setGeometry(-1, -1, 1, 1);
    window.show();
}
