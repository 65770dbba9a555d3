#include "KXViewController.h"

#include <QSplitter>

namespace {

// A split view moves a folded part out of its bounds and leaves it visible.
bool isFolded(const QWidget *widget)
{
    const auto *splitter = qobject_cast<const QSplitter *>(widget->parentWidget());
    return splitter && !splitter->rect().intersects(widget->geometry());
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
