#include "IVSidebarView.h"

#include <QVBoxLayout>

#include "IVBlockView.h"

IVSidebarView::IVSidebarView(QWidget *parent)
    : QWidget(parent)
    , m_column(new QVBoxLayout(this))
{
    m_column->setContentsMargins({});
    m_column->setSpacing(0);
    m_column->addStretch();
}

void IVSidebarView::addBlockView(IVBlockView *block)
{
    m_column->insertWidget(int(m_blocks.size()), block);
    m_blocks.append(block);
}

void IVSidebarView::removeBlockView(IVBlockView *block)
{
    if (m_blocks.removeOne(block))
        delete block;
}

void IVSidebarView::reloadData()
{
    for (IVBlockView *block : m_blocks)
        block->reloadData();
}
