#include "KXWindowController.h"

#include "ActionRouter.h"
#include "KXViewController.h"

#include <QApplication>
#include <QEvent>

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
    return QMainWindow::event(event);
}

// Not only the user's Tab ends here: Qt asks for the next widget as well when the one with the keys goes.
bool KXWindowController::focusNextPrevChild(bool isNext)
{
    return bringKeysHome() || QMainWindow::focusNextPrevChild(isNext);
}

bool KXWindowController::bringKeysHome()
{
    const QWidget *focus = focusWidget();
    if (!m_home || (focus && focus->isEnabled() && isShown(focus)))
        return false;
    m_home->setFocus();
    return true;
}
