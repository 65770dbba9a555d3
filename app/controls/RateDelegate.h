#pragma once

#include <QPersistentModelIndex>
#include <QStyledItemDelegate>

#include "RateViewCell.h"

class QAbstractItemView;
class QMouseEvent;

// A column of ratings in a list or a table. Only a selected row shows all places: a click on one, or a drag
// across them, sets the number in the model and leaves the selection alone. In others a click selects.
class RateDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    explicit RateDelegate(QAbstractItemView *view);

private:
    void paint(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QWidget *createEditor(QWidget *, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        return nullptr;
    }
    bool eventFilter(QObject *watched, QEvent *event) override;
    std::optional<int> ratingAt(const QModelIndex &index, const QPoint &point) const;
    bool press(const QMouseEvent &event);
    void drag(const QPoint &point);

    QAbstractItemView *m_view;
    const QObject *m_viewport; // it sends events until it dies after its view
    const RateViewCell m_cell;
    QPersistentModelIndex m_pressed; // shows m_rating until the button is released
    int m_rating = 0;
    bool m_isRating = false; // the last click was on a star
};
