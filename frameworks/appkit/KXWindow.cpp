#include "KXWindow.h"

#include <QKeyEvent>

KXWindow::KXWindow(QWidget *parent)
    : KXWindowController(parent)
{
    addCommand("closeWindow", [this] { close(); });
}

void KXWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        KXWindowController::keyPressEvent(event);
}
