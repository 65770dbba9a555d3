#pragma once

#include "Slideshow.h"

class CanvasTools;
class KXWindowController;
class ViewerFullScreen;
class ZoomController;

// A viewer's slideshow: its commands, the full screen that it runs in, and what comes after it.
class ViewerSlideshow : public QObject {
    Q_OBJECT
public:
    ViewerSlideshow(KXWindowController &window, ViewerFullScreen &fullScreen, ImageViewCanvas &canvas,
        ZoomController &zoom, CanvasTools &tools, CanvasLoader &loader);

    bool isPlaying() const { return m_show.state() == Slideshow::State::Playing; }
    const std::shared_ptr<IVImage> &leavingImage() const { return m_show.leavingImage(); }
    void start(bool closesWindow = false); // when it is stopped
    // Leaves the window as it is.
    void interrupt() { m_show.stop(); }
    // The window returns to what it was. One that was opened for the show closes only if it may.
    void stop(bool mayClose);

private:
    enum class After { Nothing, Window, FullScreen, Close };

    KXWindowController &m_window;
    ViewerFullScreen &m_fullScreen;
    ZoomController &m_zoom;
    CanvasTools &m_tools;
    Slideshow &m_show;
    After m_after = After::Nothing;
};
