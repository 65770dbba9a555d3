#include "ViewerFullScreen.h"

#include "ActionRouter.h"
#include "DisplayPrefs.h"
#include "FullscreenControls.h"
#include "FullscreenExif.h"
#include "FullscreenThumbnails.h"
#include "KXViewerWindowController.h"
#include "fullscreenMonitors.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include <QApplication>
#include <QMenuBar>
#include <QMouseEvent>
#include <QScreen>
#include <QToolBar>
#include <QWindow>

namespace {

// Points from an edge, where the pointer calls a panel. At the top, that covers more of the picture.
constexpr int topEdge = 2;
constexpr int otherEdges = 20;
constexpr std::chrono::milliseconds longestGrant{500};

} // namespace

ViewerFullScreen::ViewerFullScreen(KXViewerWindowController &window, ImageViewCanvas &canvas,
    const CanvasLoader &loader, QToolBar &toolbar, ToolbarMaker makeToolbar)
    : QObject(&window)
    , m_window(window)
    , m_canvas(canvas)
    , m_loader(loader)
    , m_toolbar(toolbar)
    , m_makeToolbar(std::move(makeToolbar))
{
    window.installEventFilter(this);
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &ViewerFullScreen::followWindowState);
}

void ViewerFullScreen::toggle()
{
    m_window.setWindowState(m_window.windowState() ^ Qt::WindowFullScreen);
}

void ViewerFullScreen::setInsistsOnPicture(bool insists)
{
    m_insistsOnPicture = insists;
    followWindowState();
}

bool ViewerFullScreen::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == &m_window) {
        // Some desktops first say how a new window was made, and then grant it full screen.
        if (event->type() == QEvent::WindowStateChange && event->spontaneous() && !m_isGranted)
            m_patience.start(longestGrant);
        else if (event->type() == QEvent::WindowStateChange)
            followWindowState();
        // The desktop's window sees every move of the pointer, whichever widget is under it.
        else if (event->type() == QEvent::Show)
            m_window.windowHandle()->installEventFilter(this);
    } else if (event->type() == QEvent::WindowStateChange) {
        m_isGranted |= event->spontaneous() && m_window.windowHandle()->windowStates() & Qt::WindowFullScreen;
    } else if (event->type() == QEvent::Expose) {
        chooseMonitors();
    } else if (event->type() == QEvent::MouseMove && m_kind != Kind::None) {
        const auto &move = *static_cast<QMouseEvent *>(event);
        followPointer(move.position().toPoint(), move.modifiers());
    } else if (event->type() == QEvent::Leave) {
        for (const auto &[edge, panel] : m_panels)
            panel->followPointer(panel->pos() - QPoint(otherEdges, otherEdges), false);
    }
    return false;
}

void ViewerFullScreen::followWindowState()
{
    const bool isOn = m_window.isFullScreen();
    m_isGranted &= isOn;
    const bool isOwn = m_insistsOnPicture || !DisplayPrefs::sharedPrefs().lionFullscreen();
    const Kind kind = !isOn ? Kind::None : isOwn ? Kind::Own : Kind::Desktop;
    if (std::exchange(m_kind, kind) == kind)
        return;
    m_toolbar.setVisible(!isOn);
    m_window.menuBar()->setVisible(!isOn);
    // One of their menus or buttons may be at work.
    for (const auto &[edge, panel] : std::exchange(m_panels, {})) {
        panel->hide();
        panel->deleteLater();
    }
    chooseMonitors();
    Q_EMIT changed();
}

void ViewerFullScreen::chooseMonitors()
{
    const QWindow *window = m_window.windowHandle();
    if (m_kind == Kind::None || !window || !window->isExposed())
        return;
    const bool spans = m_kind == Kind::Own && DisplayPrefs::sharedPrefs().fullscreenToMultipleScreens();
    if (std::exchange(m_spansMonitors, spans) == spans)
        return;
    if (spans)
        fullscreenMonitors::useAll(*window);
    else
        fullscreenMonitors::useOne(*window);
}

void ViewerFullScreen::followPointer(QPoint point, Qt::KeyboardModifiers modifiers)
{
    // Who drags the picture, or is in a menu, means no panel.
    if (QApplication::mouseButtons() || QApplication::activePopupWidget())
        return;
    // The desktop's kind has the inspector there. The way to another monitor calls nothing by itself.
    const bool isAtRight = m_kind == Kind::Own && point.x() >= m_window.width() - otherEdges
        && (modifiers == Qt::AltModifier || !isScreenToTheRight());
    const std::pair<Qt::Edge, bool> calls[]{{Qt::TopEdge, point.y() < topEdge},
        {Qt::BottomEdge, point.y() >= m_window.height() - otherEdges}, {Qt::RightEdge, isAtRight}};
    for (const auto &[edge, isCalled] : calls) {
        if (isCalled && !m_panels.contains(edge))
            m_panels[edge] = makePanel(edge);
        if (m_panels.contains(edge))
            m_panels[edge]->followPointer(point, isCalled);
    }
}

bool ViewerFullScreen::isScreenToTheRight() const
{
    return std::ranges::any_of(QGuiApplication::screens(),
        [this](const QScreen *screen) { return screen->geometry().left() > m_window.geometry().right(); });
}

FullscreenAccessoryController *ViewerFullScreen::makePanel(Qt::Edge edge) const
{
    if (edge == Qt::BottomEdge)
        return new FullscreenControls(m_window);
    if (edge == Qt::RightEdge)
        return new FullscreenExif(m_canvas, m_loader, &m_window);
    auto *menus = new QMenuBar;
    ActionRouter::sharedRouter()->fillMenuBar(*menus);
    QList<QWidget *> bars{menus};
    if (m_kind == Kind::Desktop)
        bars.append(m_makeToolbar());
    ActionRouter::sharedRouter()->update(); // greys its buttons
    return new FullscreenThumbnails(bars, m_loader, &m_window);
}
