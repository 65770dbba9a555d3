#include "KXWindowController.h"

#include "ActionRouter.h"

KXWindowController::KXWindowController(QWidget *parent)
    : QMainWindow(parent)
{
    // The menu that a main window has by itself hides toolbars without a way back.
    setContextMenuPolicy(Qt::NoContextMenu);
    if (auto *router = ActionRouter::sharedRouter())
        router->addWindow(this);
}
