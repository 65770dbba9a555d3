#include "KXPreferencePane.h"

#include <utility>

#include <QShowEvent>

// Spontaneous events come from the desktop, when it minimises the window.
void KXPreferencePane::showEvent(QShowEvent *event)
{
    if (event->spontaneous())
        return;
    m_isAttached = true;
    prefViewAttached();
}

// A page that was never shown may be told as well that it is hidden.
void KXPreferencePane::hideEvent(QHideEvent *event)
{
    if (!event->spontaneous() && std::exchange(m_isAttached, false))
        didClose();
}
