#include "ViewerSlideshow.h"

#include "ActionRouter.h"
#include "CanvasTools.h"
#include "KXWindowController.h"
#include "ViewerFullScreen.h"
#include "ZoomController.h"

#include <utility>

ViewerSlideshow::ViewerSlideshow(KXWindowController &window, ViewerFullScreen &fullScreen,
    ImageViewCanvas &canvas, ZoomController &zoom, CanvasTools &tools, CanvasLoader &loader)
    : QObject(&window)
    , m_window(window)
    , m_fullScreen(fullScreen)
    , m_zoom(zoom)
    , m_tools(tools)
    , m_show(*new Slideshow(canvas, loader, this))
{
    for (const char *name : {"startSlideshow", "startSlideshowSelected"}) {
        window.addCommand(
            name, [this] { start(); }, [this] { return !isPlaying(); });
    }
    window.addCommand("playSlideshow", [this] { isPlaying() ? m_show.pause() : start(); }).checked = [this] {
        return isPlaying();
    };
    window.addCommand(
        "stopSlideshow", [this] { stop(true); }, [this] { return m_after != After::Nothing; });
    window.addCommand("exitFullscreen", [this] {
        if (m_after != After::Close)
            m_after = After::Window;
        stop(true);
    });

    connect(&m_show, &Slideshow::stateChanged, ActionRouter::sharedRouter(), &ActionRouter::update);
    connect(&fullScreen, &ViewerFullScreen::changed, this, [this] {
        if (!m_window.isFullScreen())
            stop(false);
    });
    // Nothing shall happen to the canvas unseen.
    const auto pauseForWork = [this] {
        if (m_zoom.mode() != ZoomController::Mode::Fit || m_tools.isToolActive())
            m_show.pause();
    };
    connect(&zoom, &ZoomController::changed, this, pauseForWork);
    connect(&tools, &CanvasTools::changed, this, pauseForWork);
}

void ViewerSlideshow::start(bool closesWindow)
{
    if (m_after == After::Nothing)
        m_after = closesWindow ? After::Close : m_window.isFullScreen() ? After::FullScreen : After::Window;
    if (!m_window.isFullScreen())
        m_window.command("toggleFullScreen")->run();
    m_fullScreen.setInsistsOnPicture(true);
    m_tools.setTool(CanvasTools::Tool::Hand);
    m_zoom.fitForNow();
    m_show.play();
}

void ViewerSlideshow::stop(bool mayClose)
{
    const After after = std::exchange(m_after, After::Nothing);
    if (after == After::Nothing)
        return;
    m_show.stop();
    if (after == After::Close && mayClose) {
        m_window.close();
        return;
    }
    if (after != After::FullScreen && m_window.isFullScreen())
        m_fullScreen.toggle();
    m_fullScreen.setInsistsOnPicture(false);
}
