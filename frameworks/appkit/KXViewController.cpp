#include "KXViewController.h"

#include <QSplitter>

namespace {

// A split view leaves a folded part no room, or moves it out at the upper left, and leaves it visible. One
// that has just been shown may still be out at the other side.
bool isFolded(const QWidget *widget)
{
    const QRect place = widget->geometry();
    return qobject_cast<const QSplitter *>(widget->parentWidget())
        && (place.right() < 0 || place.bottom() < 0);
}

} // namespace

bool isShown(const QWidget *widget)
{
    if (!widget->isVisible())
        return false;
    for (; !widget->isWindow(); widget = widget->parentWidget()) {
        if (isFolded(widget))
            return false;
    }
    return true;
}

void takeKeysFrom(const QWidget *pane)
{
    QWidget *focus = pane->window()->focusWidget();
    if (focus && (focus == pane || pane->isAncestorOf(focus)))
        focus->clearFocus();
}

KXViewController::KXViewController(QWidget *parent)
    : QWidget(parent)
{
}

QSplitter *KXViewController::enclosingSplitView() const
{
    for (QWidget *widget = parentWidget(); widget; widget = widget->parentWidget()) {
        if (auto *splitter = qobject_cast<QSplitter *>(widget))
            return splitter;
    }
    return nullptr;
}
