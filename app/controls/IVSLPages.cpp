#include "IVSLPages.h"

#include <QComboBox>
#include <QVBoxLayout>

IVSLPages::IVSLPages(const QString &title, const QList<Page> &pages, int index)
    : m_pages(pages)
    , m_popup(new QComboBox)
{
    m_choice = new IVSLControl(title, m_popup);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_choice);
    for (const Page &page : pages) {
        m_popup->addItem(page.name);
        if (page.control)
            column->addWidget(page.control);
    }
    m_popup->setCurrentIndex(index < pages.size() ? index : 0);
    showPage();
    connect(m_popup, &QComboBox::currentIndexChanged, this, [this](int now) {
        showPage();
        Q_EMIT pageChanged(now);
    });
}

int IVSLPages::value() const
{
    return m_popup->currentIndex();
}

void IVSLPages::setValue(int index)
{
    m_popup->setCurrentIndex(index);
}

int IVSLPages::titleWidth() const
{
    int width = m_choice->titleWidth();
    for (const Page &page : m_pages)
        width = std::max(width, page.control ? page.control->titleWidth() : 0);
    return width;
}

void IVSLPages::setTitleWidth(int width)
{
    m_choice->setTitleWidth(width);
    for (const Page &page : m_pages) {
        if (page.control)
            page.control->setTitleWidth(width);
    }
}

void IVSLPages::showPage()
{
    for (int i = 0; i < m_pages.size(); ++i) {
        if (m_pages[i].control)
            m_pages[i].control->setVisible(i == value());
    }
}
