#include "ViewerFullScreen.h"

#include "ActionRouter.h"
#include "DisplayPrefs.h"
#include "fullscreenMonitors.h"

#include <utility>

#include <QApplication>
#include <QMainWindow>
#include <QMenuBar>
#include <QMouseEvent>
#include <QToolBar>
#include <QVBoxLayout>
#include <QWindow>

namespace {

// Points from the top, where the pointer calls the bars.
constexpr int topEdge = 2;
// Points below them, where it doesn't send them away yet.
constexpr int leeway = 10;

} // namespace

ViewerFullScreen::ViewerFullScreen(QMainWindow &window, QToolBar &toolbar, ToolbarMaker makeToolbar)
    : QObject(&window)
    , m_window(window)
    , m_toolbar(toolbar)
    , m_makeToolbar(std::move(makeToolbar))
{
    window.installEventFilter(this);
}

void ViewerFullScreen::toggle()
{
    m_window.setWindowState(m_window.windowState() ^ Qt::WindowFullScreen);
}

bool ViewerFullScreen::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == &m_window) {
        if (event->type() == QEvent::WindowStateChange)
            followWindowState();
        // The desktop's window sees every move of the pointer, whichever widget is under it.
        else if (event->type() == QEvent::Show)
            m_window.windowHandle()->installEventFilter(this);
    } else if (event->type() == QEvent::Expose) {
        chooseMonitors();
    } else if (event->type() == QEvent::MouseMove && m_kind != Kind::None) {
        followPointer(static_cast<QMouseEvent *>(event)->position());
    }
    return false;
}

void ViewerFullScreen::followWindowState()
{
    const bool isOn = m_window.isFullScreen();
    if (isOn == (m_kind != Kind::None))
        return;
    m_kind = !isOn ? Kind::None : DisplayPrefs::sharedPrefs().lionFullscreen() ? Kind::Desktop : Kind::Own;
    m_toolbar.setVisible(!isOn);
    m_window.menuBar()->setVisible(!isOn);
    // One of its menus may be at work.
    if (QWidget *bars = std::exchange(m_bars, nullptr)) {
        bars->hide();
        bars->deleteLater();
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

void ViewerFullScreen::followPointer(QPointF point)
{
    // Who drags the picture, or is in a menu, means neither.
    if (QApplication::mouseButtons() || QApplication::activePopupWidget())
        return;
    if (point.y() < topEdge) {
        if (!m_bars)
            m_bars = makeBars();
        m_bars->setGeometry(0, 0, m_window.width(), m_bars->sizeHint().height());
        m_bars->show();
    } else if (m_bars && point.y() > m_bars->height() + leeway) {
        m_bars->hide();
    }
}

QWidget *ViewerFullScreen::makeBars() const
{
    auto *bars = new QWidget(&m_window);
    bars->setAutoFillBackground(true);
    auto *column = new QVBoxLayout(bars);
    column->setContentsMargins({});
    column->setSpacing(0);
    auto *menus = new QMenuBar;
    ActionRouter::sharedRouter()->fillMenuBar(*menus);
    column->addWidget(menus);
    if (m_kind == Kind::Desktop)
        column->addWidget(m_makeToolbar());
    ActionRouter::sharedRouter()->update(); // greys its buttons
    return bars;
}
