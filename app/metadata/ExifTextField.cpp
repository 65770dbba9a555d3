#include "ExifTextField.h"

#include <cmath>

#include <QKeyEvent>

ExifTextField::ExifTextField(QWidget *parent)
    : GrowingTextField(parent)
{
    document()->setDocumentMargin(3);
    document()->clearUndoRedoStacks(); // that was the first step, and nobody sees it
}

void ExifTextField::setText(const QString &text)
{
    if (text == toPlainText())
        return;
    setPlainText(text);
    if (hasFocus()) // what is typed on adds to it
        moveCursor(QTextCursor::End);
}

QSize ExifTextField::sizeHint() const
{
    return {200, int(std::ceil(document()->size().height())) + 2 * frameWidth()};
}

void ExifTextField::keyPressEvent(QKeyEvent *event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && !(event->modifiers() & Qt::ShiftModifier))
        finishEditing();
    else
        QTextEdit::keyPressEvent(event);
}

void ExifTextField::focusInEvent(QFocusEvent *event)
{
    QTextEdit::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        selectAll();
    else if (event->reason() == Qt::OtherFocusReason) // the window gives the cursor back
        moveCursor(QTextCursor::End);
}

void ExifTextField::focusOutEvent(QFocusEvent *event)
{
    QTextEdit::focusOutEvent(event);
    if (event->reason() == Qt::PopupFocusReason)
        return;
    // From a menu or another window, the user comes back to where he was.
    if (event->reason() != Qt::MenuBarFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        moveCursor(QTextCursor::Start);
    finishEditing();
}

// From here on, undo is about the picture.
void ExifTextField::finishEditing()
{
    document()->clearUndoRedoStacks();
    Q_EMIT editingFinished();
}
