#pragma once

class QWindow;

// Which monitors a window covers while it is in full screen. Only X11 lets a program choose, and not every
// window manager listens: then it stays the one that the window is on.
namespace fullscreenMonitors {

// For a window that is on screen already.
void useAll(const QWindow &window);
void useOne(const QWindow &window);

} // namespace fullscreenMonitors
