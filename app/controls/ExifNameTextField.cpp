#include "ExifNameTextField.h"

#include "FileNameValidator.h"

#include <QFocusEvent>

#include <utility>

ExifNameTextField::ExifNameTextField()
{
    new FileNameValidator(*this);
}

void ExifNameTextField::selectName()
{
    const auto dot = text().lastIndexOf('.');
    setSelection(0, int(dot > 0 ? dot : text().size()));
}

void ExifNameTextField::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    const Qt::FocusReason reason = event->reason();
    m_isEnteredByClick = reason == Qt::MouseFocusReason;
    const bool comesBack = reason == Qt::PopupFocusReason || reason == Qt::MenuBarFocusReason
        || reason == Qt::ActiveWindowFocusReason;
    if (!m_isEnteredByClick && !comesBack)
        selectName();
}

// The next click puts the cursor where it is.
void ExifNameTextField::mouseReleaseEvent(QMouseEvent *event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(m_isEnteredByClick, false) && !hasSelectedText())
        selectName();
}
