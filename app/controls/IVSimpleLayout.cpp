#include "IVSimpleLayout.h"

#include <QVBoxLayout>

#include "IVSLControl.h"
#include "theme.h"

IVSimpleLayout::IVSimpleLayout(IVSLControl *control, QWidget *parent)
    : QWidget(parent)
{
    setFont(smallFont());
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(5, 3, 10, 4);
    column->addWidget(control);
    column->addStretch();
    control->setTitleWidth(control->titleWidth());
}
