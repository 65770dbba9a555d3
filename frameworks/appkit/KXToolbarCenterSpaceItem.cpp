#include "KXToolbarCenterSpaceItem.h"

#include <algorithm>

#include <QEvent>
#include <QLayout>

#include "ToolbarController.h"
#include "text.h"

ToolbarItem KXToolbarCenterSpaceItem::item()
{
    return {.identifier = "KXToolbarCenterSpaceItem", .title = text("Center Space"), .makeView = [] {
                return new KXToolbarCenterSpaceItem;
            }};
}

bool KXToolbarCenterSpaceItem::event(QEvent *event)
{
    if (event->type() == QEvent::ParentChange && parent())
        parent()->installEventFilter(this);
    else if (event->type() == QEvent::Move)
        updateWidth();
    return QWidget::event(event);
}

bool KXToolbarCenterSpaceItem::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest)
        updateWidth();
    return false;
}

void KXToolbarCenterSpaceItem::updateWidth()
{
    const QLayout *row = parentWidget() ? parentWidget()->layout() : nullptr;
    if (!row)
        return;
    const QLayoutItem *next = row->itemAt(row->indexOf(this) + 1);
    const int end = next ? (parentWidget()->width() - next->sizeHint().width()) / 2 - row->spacing() : 0;
    if (const int wanted = std::max(end - x(), 0); wanted != maximumWidth())
        setFixedWidth(wanted);
}
