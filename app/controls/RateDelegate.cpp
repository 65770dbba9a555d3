#include "RateDelegate.h"

#include <QAbstractItemView>
#include <QMouseEvent>
#include <QPainter>

#include "icon.h"

RateDelegate::RateDelegate(QAbstractItemView *view)
    : QStyledItemDelegate(view)
    , m_view(view)
    , m_viewport(view->viewport())
{
    view->viewport()->installEventFilter(this);
}

void RateDelegate::paint(
    QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    QStyleOptionViewItem row = option;
    initStyleOption(&row, index);
    m_view->style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &row, painter, m_view);

    const bool isPressed = m_pressed == index;
    const bool isSelected = row.state.testFlag(QStyle::State_Selected);
    const IconPalette colors(row.palette);
    m_cell.draw(*painter, row.rect, isPressed ? m_rating : index.data(Qt::EditRole).toInt(),
        isPressed || isSelected ? RateViewCell::AllPlaces : RateViewCell::OnlyFullStars,
        isSelected ? QIcon::Selected : QIcon::Normal);
}

QSize RateDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return QStyledItemDelegate::sizeHint(option, index).expandedTo(m_cell.size());
}

bool RateDelegate::eventFilter(QObject *watched, QEvent *event)
{
    if (watched != m_viewport)
        return QStyledItemDelegate::eventFilter(watched, event);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        return m_isRating = press(*static_cast<QMouseEvent *>(event));
    case QEvent::MouseButtonDblClick: // belongs to the click before it, which may have selected the row
        if (m_isRating)
            press(*static_cast<QMouseEvent *>(event));
        return m_isRating;
    case QEvent::MouseMove:
        if (!m_pressed.isValid())
            return false;
        drag(static_cast<QMouseEvent *>(event)->position().toPoint());
        return true;
    case QEvent::MouseButtonRelease: {
        const QPersistentModelIndex pressed = std::exchange(m_pressed, QPersistentModelIndex());
        if (!pressed.isValid())
            return false;
        m_view->model()->setData(pressed, m_rating);
        m_view->update(pressed);
        return true;
    }
    default:
        return false;
    }
}

std::optional<int> RateDelegate::ratingAt(const QModelIndex &index, const QPoint &point) const
{
    return m_cell.ratingAt(m_view->visualRect(index), point);
}

bool RateDelegate::press(const QMouseEvent &event)
{
    const QPoint point = event.position().toPoint();
    const QModelIndex index = m_view->indexAt(point);
    const bool isSelecting =
        event.modifiers() != Qt::NoModifier || !m_view->selectionModel()->isSelected(index);
    if (event.button() != Qt::LeftButton || isSelecting || m_view->itemDelegateForIndex(index) != this
        || !index.flags().testFlag(Qt::ItemIsEditable) || !ratingAt(index, point))
        return false;
    m_pressed = index;
    drag(point);
    return true;
}

// Beside the stars, the last one holds.
void RateDelegate::drag(const QPoint &point)
{
    m_rating = ratingAt(m_pressed, point).value_or(m_rating);
    m_view->update(m_pressed);
}
