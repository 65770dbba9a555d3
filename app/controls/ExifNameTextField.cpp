#include "ExifNameTextField.h"

#include <QFocusEvent>

void ExifNameTextField::selectName()
{
    const auto dot = text().lastIndexOf('.');
    setSelection(0, int(dot > 0 ? dot : text().size()));
}

// A click puts the cursor where it is, every other way into the field selects.
void ExifNameTextField::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    const Qt::FocusReason reason = event->reason();
    if (reason != Qt::MouseFocusReason && reason != Qt::PopupFocusReason
        && reason != Qt::ActiveWindowFocusReason)
        selectName();
}
