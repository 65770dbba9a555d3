#include "IVSimpleLayout.h"

#include <QEvent>
#include <QVBoxLayout>

#include "IVSLControl.h"
#include "theme.h"

IVSimpleLayout::IVSimpleLayout(IVSLControl *control, QWidget *parent)
    : QWidget(parent)
    , m_control(control)
{
    setFont(smallFont());
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(5, 3, 10, 4);
    column->addWidget(control);
    column->addStretch();
    control->setTitleWidth(control->titleWidth());
}

void IVSimpleLayout::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        m_control->setTitleWidth(m_control->titleWidth());
}
