#include "IVSLTabs.h"

#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

IVSLTabs::IVSLTabs()
    : m_bar(new QTabBar)
    , m_pages(new QStackedWidget)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_bar);
    column->addWidget(m_pages);
    connect(m_bar, &QTabBar::currentChanged, m_pages, [this](int index) {
        if (index != value() && shouldSelectTab(index))
            m_pages->setCurrentIndex(index);
        m_bar->setCurrentIndex(value());
    });
}

void IVSLTabs::addTab(const QString &name, QWidget *page)
{
    m_pages->addWidget(page);
    m_bar->addTab(name);
}

int IVSLTabs::value() const
{
    return m_pages->currentIndex();
}
