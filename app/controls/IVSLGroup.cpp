#include "IVSLGroup.h"

#include <QVBoxLayout>

IVSLGroup::IVSLGroup(const QList<IVSLControl *> &controls, int startSpacing, int endSpacing)
    : m_controls(controls)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, startSpacing, 0, endSpacing);
    column->setSpacing(0);
    for (IVSLControl *control : controls)
        column->addWidget(control);
}

int IVSLGroup::titleWidth() const
{
    int width = 0;
    for (const IVSLControl *control : m_controls)
        width = std::max(width, control->titleWidth());
    return width;
}

void IVSLGroup::setTitleWidth(int width)
{
    for (IVSLControl *control : m_controls)
        control->setTitleWidth(width);
}
