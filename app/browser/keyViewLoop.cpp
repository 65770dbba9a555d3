#include "keyViewLoop.h"

#include "KXViewController.h"

#include <algorithm>

#include <QApplication>

namespace {

bool isKeyView(const QWidget *widget)
{
    return (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled()
        && isShown(widget);
}

QWidgetList keyViewsIn(const QWidget *pane)
{
    QWidgetList views;
    QWidget *const window = pane->window();
    for (QWidget *next = window->nextInFocusChain(); next != window; next = next->nextInFocusChain()) {
        if (pane->isAncestorOf(next) && isKeyView(next))
            views.append(next);
    }
    return views;
}

} // namespace

bool focusNextKeyView(const QWidgetList &panes, TabDirection direction)
{
    QWidgetList views;
    for (const QWidget *pane : panes) {
        if (pane)
            views += keyViewsIn(pane);
    }
    if (views.isEmpty())
        return false;
    const bool isForward = direction == TabDirection::Forward;
    if (!isForward)
        std::ranges::reverse(views);
    const qsizetype next = (views.indexOf(QApplication::focusWidget()) + 1) % views.size();
    views[next]->setFocus(isForward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}
