#include "KXPreferenceIconView.h"

#include <QAction>

KXPreferenceIconView::KXPreferenceIconView(int iconsPerRow)
    : m_iconsPerRow(iconsPerRow)
{
    setViewMode(IconMode);
    setMovement(Static);
    setGridSize(buttonSize);
    setIconSize({32, 32});
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    for (const auto chosen : {&QListWidget::itemClicked, &QListWidget::itemActivated})
        connect(this, chosen, this, [this](QListWidgetItem *item) { actions().at(row(item))->trigger(); });
}

void KXPreferenceIconView::addChoice(QAction *choice)
{
    addAction(choice);
    auto *item = new QListWidgetItem(choice->icon(), choice->toolTip(), this);
    connect(choice, &QAction::toggled, this, [item](bool isChosen) { item->setSelected(isChosen); });
    const int rows = (count() + m_iconsPerRow - 1) / m_iconsPerRow;
    // A row that would end right at the edge is broken earlier.
    setFixedSize(m_iconsPerRow * buttonSize.width() + 2, rows * buttonSize.height());
}
