#include "KXWindowController.h"

#include "ActionRouter.h"

KXWindowController::KXWindowController(QWidget *parent)
    : QMainWindow(parent)
{
    if (auto *router = ActionRouter::sharedRouter())
        router->addWindow(this);
}
