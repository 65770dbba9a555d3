#include "nameControls.h"

#include <QAbstractButton>

void nameControls(QWidget &row, const QString &label)
{
    for (QWidget *control : QWidgetList{&row} + row.findChildren<QWidget *>()) {
        const auto *button = qobject_cast<const QAbstractButton *>(control);
        const bool hasName = !control->accessibleName().isEmpty() || (button && !button->text().isEmpty());
        if (control->focusPolicy() != Qt::NoFocus && !hasName)
            control->setAccessibleName(label);
    }
}
