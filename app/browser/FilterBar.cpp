/*
 * A tinted bar that names the current filter and has a button to end it. It starts hidden and
 * follows the field's searchChanged signal: a filter title shows it, an empty one hides it.
 */
#include "FilterBar.h"

#include "SearchField.h"
#include "text.h"
#include "theme.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

FilterBar::FilterBar(SearchField &field, QWidget *parent)
    : KXView(Qt::BottomEdge, parent)
{
    auto *title = new QLabel;
    auto *showAll = new QPushButton(text("Show All"));
    showAll->setFocusPolicy(Qt::NoFocus);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(look::margin, 4, look::margin, 5);
    row->setSpacing(look::margin);
    row->addWidget(title);
    row->addWidget(showAll);
    row->addStretch();
    hide();

    connect(showAll, &QPushButton::clicked, &field, &SearchField::showAll);
    connect(&field, &SearchField::searchChanged, this, [this, title, &field] {
        title->setText(text("Filter: %1", {field.filterTitle()}));
        setVisible(!field.filterTitle().isEmpty());
    });
}

void FilterBar::paintEvent(QPaintEvent *event)
{
    // The active colour group keeps the tint the same when the window is inactive.
    QColor tint = palette().color(QPalette::Active, QPalette::Highlight);
    tint.setAlphaF(0.3F);
    QPainter(this).fillRect(rect(), tint);
    // Comes last, or the tint would cover what the base class paints.
    KXView::paintEvent(event);
}
