#include "IVSLControl.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>

#include "nameControls.h"
#include "theme.h"

namespace {

constexpr int gap = 6;
constexpr int margin = 2; // above and below

// Of all that has one line of text.
int controlHeight()
{
    return std::max(22, QFontMetrics(smallFont()).height() + 6);
}

} // namespace

IVSLControl::IVSLControl(const QString &title)
    : m_titleField(new QLabel(title))
{
    m_titleField->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    addContent(m_titleField);
    m_row->setAlignment(m_titleField, Qt::AlignTop);
}

IVSLControl::IVSLControl(const QString &title, QWidget *content)
    : IVSLControl(title)
{
    addContent(content);
}

IVSLControl::IVSLControl(QWidget *content)
{
    addContent(content);
}

void IVSLControl::addContent(QWidget *content)
{
    if (!m_row) {
        m_row = new QHBoxLayout(this);
        m_row->setContentsMargins(0, margin, 0, margin);
        m_row->setSpacing(gap);
    }
    if (m_titleField)
        nameControls(*content, m_titleField->text());
    m_row->addWidget(content);
    fixHeight(*content);
}

void IVSLControl::fixHeight(QWidget &content) const
{
    if (&content == m_titleField || content.sizePolicy().verticalPolicy() == QSizePolicy::Fixed)
        content.setFixedHeight(controlHeight());
}

void IVSLControl::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    for (int i = 0; event->type() == QEvent::FontChange && m_row && i < m_row->count(); ++i)
        fixHeight(*m_row->itemAt(i)->widget());
}

int IVSLControl::titleWidth() const
{
    return m_titleField ? m_titleField->sizeHint().width() : 0;
}

void IVSLControl::setTitleWidth(int width)
{
    if (m_titleField)
        m_titleField->setFixedWidth(width);
}
