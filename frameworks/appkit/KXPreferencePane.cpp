#include "KXPreferencePane.h"

#include <QShowEvent>

// Spontaneous events come from the desktop, when it minimises the window.
void KXPreferencePane::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        prefViewAttached();
}

void KXPreferencePane::hideEvent(QHideEvent *event)
{
    if (!event->spontaneous())
        didClose();
}
