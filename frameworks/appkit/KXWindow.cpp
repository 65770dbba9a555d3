#include "KXWindow.h"

#include <QKeyEvent>

KXWindow::KXWindow(QWidget *parent)
    : KXWindowController(parent)
{
    addCommand("closeWindow", [this] { close(); });
    // The user would not see what that changes in the pictures.
    for (const char *name : {"undo", "redo"})
        addCommand(
            name, [] {}, [] { return false; });
}

void KXWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Cancel))
        close();
    else
        KXWindowController::keyPressEvent(event);
}
