#include "nameControls.h"

#include <QAbstractButton>
#include <QComboBox>

void nameControls(QWidget &row, const QString &label)
{
    for (QWidget *control : QWidgetList{&row} + row.findChildren<QWidget *>()) {
        const auto *button = qobject_cast<const QAbstractButton *>(control);
        const bool hasName = !control->accessibleName().isEmpty() || (button && !button->text().isEmpty());
        if (control->focusPolicy() == Qt::NoFocus || hasName)
            continue;
        control->setAccessibleName(label);
        if (qobject_cast<const QComboBox *>(control)) // Qt tells its choice as the name
            control->setAccessibleDescription(label);
    }
}
