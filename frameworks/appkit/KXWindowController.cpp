#include "KXWindowController.h"

#include "ActionRouter.h"
#include "KXViewController.h"
#include "onMainThread.h"

#include <QApplication>
#include <QEnterEvent>
#include <QKeyEvent>
#include <QWindow>

KXWindowController::KXWindowController(QWidget *parent)
    : QMainWindow(parent)
{
    // The menu that a main window has by itself hides toolbars without a way back.
    setContextMenuPolicy(Qt::NoContextMenu);
    if (auto *router = ActionRouter::sharedRouter())
        router->addWindow(this);
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *, const QWidget *now) {
        if (!now && QApplication::activeWindow() == this)
            bringKeysHome();
    });
}

// What is left of the window takes no keys.
KXWindowController::~KXWindowController()
{
    qApp->disconnect(this);
}

bool KXWindowController::event(QEvent *event)
{
    // The widget may have gone while another window was in front.
    if (event->type() == QEvent::WindowActivate)
        bringKeysHome();
    if (event->type() == QEvent::Show)
        windowHandle()->installEventFilter(this);
    return QMainWindow::event(event);
}

bool KXWindowController::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Leave && watched == windowHandle())
        onMainThread(this, [this] { findPointer(); });
    return QMainWindow::eventFilter(watched, event);
}

// When a window changes its size under the pointer, Wayland's desktops have that leave and enter it in one
// go. Qt takes it to be on no widget then, until it moves.
void KXWindowController::findPointer()
{
    const QPoint place = QCursor::pos(screen());
    const QPoint inWindow = mapFromGlobal(place);
    const QWidget *widget = childAt(inWindow);
    if (!underMouse() || !widget || widget->underMouse())
        return;
    QEnterEvent enter(inWindow, inWindow, place);
    QApplication::sendEvent(windowHandle(), &enter);
}

// Not only the user's Tab ends here: Qt asks for the next widget as well when the one with the keys goes.
bool KXWindowController::focusNextPrevChild(bool isNext)
{
    return bringKeysHome() || QMainWindow::focusNextPrevChild(isNext);
}

// Whoever leaves a control by Escape isn't done with the window.
void KXWindowController::keyPressEvent(QKeyEvent *event)
{
    if (m_home && event->matches(QKeySequence::Cancel))
        m_home->setFocus();
    else
        QMainWindow::keyPressEvent(event);
}

bool KXWindowController::bringKeysHome()
{
    const QWidget *focus = focusWidget();
    if (!m_home || (focus && focus->isEnabled() && isShown(focus)))
        return false;
    m_home->setFocus();
    return true;
}
