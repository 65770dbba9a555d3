#include "KXAnchoredButtonBar.h"

#include <QHBoxLayout>

KXAnchoredButtonBar::KXAnchoredButtonBar(QWidget *parent)
    : KXView(Qt::TopEdge, parent)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(4, 3, 4, 2);
    for (QHBoxLayout *&group : m_groups) {
        group = new QHBoxLayout;
        row->addLayout(group, 1);
    }
    m_groups[Leading]->setAlignment(Qt::AlignLeading);
    m_groups[Center]->setAlignment(Qt::AlignHCenter);
    m_groups[Trailing]->setAlignment(Qt::AlignTrailing);
}

void KXAnchoredButtonBar::addView(QWidget *view, Gravity gravity)
{
    m_groups[gravity]->addWidget(view);
}

void KXAnchoredButtonBar::setSpacing(int spacing)
{
    for (QHBoxLayout *group : m_groups)
        group->setSpacing(spacing);
}
