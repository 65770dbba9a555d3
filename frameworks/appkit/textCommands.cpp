#include "textCommands.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSet>
#include <QTextEdit>

namespace {

bool hasSelection(const QLineEdit *field)
{
    return field->hasSelectedText();
}
bool canUndo(const QLineEdit *field)
{
    return field->isUndoAvailable();
}
bool canRedo(const QLineEdit *field)
{
    return field->isRedoAvailable();
}

template <class Field> bool hasSelection(const Field *field)
{
    return field->textCursor().hasSelection();
}
template <class Field> bool canUndo(const Field *field)
{
    return field->document()->isUndoAvailable();
}
template <class Field> bool canRedo(const Field *field)
{
    return field->document()->isRedoAvailable();
}

template <class Field> std::optional<Command> commandOf(Field *field, const QString &name)
{
    const auto writable = [field] { return field->isEnabled() && !field->isReadOnly(); };
    const std::map<QString, Command> commands = {
        {"undo", {[field] { field->undo(); }, [=] { return writable() && canUndo(field); }}},
        {"redo", {[field] { field->redo(); }, [=] { return writable() && canRedo(field); }}},
        {"cut", {[field] { field->cut(); }, [=] { return writable() && hasSelection(field); }}},
        {"copy", {[field] { field->copy(); }, [field] { return hasSelection(field); }}},
        {"paste",
            {[field] { field->paste(); },
                [=] { return writable() && !QApplication::clipboard()->text().isEmpty(); }}},
        {"selectAll", {[field] { field->selectAll(); }}},
    };
    const auto found = commands.find(name);
    return found == commands.end() ? std::nullopt : std::optional(found->second);
}

// Number fields and editable menus have the focus in place of the line inside them.
QLineEdit *lineOf(QWidget *focus)
{
    if (qobject_cast<QAbstractSpinBox *>(focus) || qobject_cast<QComboBox *>(focus))
        return focus->findChild<QLineEdit *>({}, Qt::FindDirectChildrenOnly);
    return qobject_cast<QLineEdit *>(focus);
}

bool takesText(QWidget *focus)
{
    if (const auto *line = lineOf(focus))
        return !line->isReadOnly();
    if (const auto *field = qobject_cast<QTextEdit *>(focus))
        return !field->isReadOnly();
    const auto *field = qobject_cast<QPlainTextEdit *>(focus);
    return field && !field->isReadOnly();
}

} // namespace

std::optional<Command> textCommand(QWidget *focus, const QString &name)
{
    if (auto *line = lineOf(focus))
        return commandOf(line, name);
    if (auto *field = qobject_cast<QTextEdit *>(focus))
        return commandOf(field, name);
    if (auto *field = qobject_cast<QPlainTextEdit *>(focus))
        return commandOf(field, name);
    return std::nullopt;
}

bool hasCursor(const QWidget &pane)
{
    QWidget *focus = pane.window()->focusWidget();
    return focus && (focus == &pane || pane.isAncestorOf(focus)) && takesText(focus);
}

bool keepsKey(QWidget *focus, const QKeyEvent &key)
{
    const bool isPlain = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    if (qobject_cast<QAbstractButton *>(focus))
        return isPlain && key.key() == Qt::Key_Space;
    if (!takesText(focus) || key.key() == Qt::Key_Escape)
        return false;
    static const QSet<int> editingKeys = {
        Qt::Key_Backspace, Qt::Key_Delete, Qt::Key_Left, Qt::Key_Right, Qt::Key_Home, Qt::Key_End};
    const bool isFunctionKey = key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35;
    const bool edits = editingKeys.contains(key.key()) && !(key.modifiers() & Qt::AltModifier);
    return edits || (isPlain && !isFunctionKey);
}
