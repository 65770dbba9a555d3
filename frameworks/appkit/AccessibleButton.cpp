/*
 * Describes a button to assistive tools, working out role, state, name and actions from the widget
 * at each call. ownAction picks the one action that stands for a click. actionNames lists it
 * first, doAction carries it out, and keyBindingsForAction gives it the button's shortcut, so
 * these must agree on its name.
 */
#include "AccessibleButton.h"

#include <QCheckBox>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QToolButton>

namespace {

// Both classes have a menu of their own, which their common base QAbstractButton lacks.
bool hasMenu(const QAbstractButton &button)
{
    const auto *tool = qobject_cast<const QToolButton *>(&button);
    const auto *push = qobject_cast<const QPushButton *>(&button);
    return (tool && tool->menu()) || (push && push->menu());
}

} // namespace

AccessibleButton::AccessibleButton(QAbstractButton &button)
    : QAccessibleWidget(&button)
    , m_button(button)
{
}

QAccessibleInterface *AccessibleButton::make(const QString &, QObject *object)
{
    auto *button = qobject_cast<QAbstractButton *>(object);
    // A null result tells Qt to ask its other factories about the object.
    return button ? new AccessibleButton(*button) : nullptr;
}

QAccessible::Role AccessibleButton::role() const
{
    if (qobject_cast<QCheckBox *>(&m_button))
        return QAccessible::CheckBox;
    if (qobject_cast<QRadioButton *>(&m_button))
        return QAccessible::RadioButton;
    return hasMenu(m_button) ? QAccessible::ButtonMenu : QAccessible::Button;
}

QAccessible::State AccessibleButton::state() const
{
    QAccessible::State state = QAccessibleWidget::state();
    const auto *box = qobject_cast<QCheckBox *>(&m_button);
    const auto *push = qobject_cast<QPushButton *>(&m_button);
    state.checkable = m_button.isCheckable();
    state.checkStateMixed = box && box->checkState() == Qt::PartiallyChecked;
    // A partially checked box also answers true to isChecked, so the mixed state has to be ruled
    // out here.
    state.checked = m_button.isChecked() && !state.checkStateMixed;
    state.pressed = m_button.isDown();
    state.defaultButton = push && push->isDefault();
    state.hasPopup = hasMenu(m_button);
    return state;
}

QString AccessibleButton::text(QAccessible::Text kind) const
{
    // Drops the mark but keeps the character after it: "&Save" becomes "Save", and "A && B"
    // becomes "A & B".
    static const QRegularExpression mnemonic("&(.)");
    if (kind == QAccessible::Accelerator)
        return m_button.shortcut().toString(QKeySequence::NativeText);
    // A name set for accessibility comes first. Buttons without text, such as those with just an
    // icon, are left to the base class.
    if (kind == QAccessible::Name && m_button.accessibleName().isEmpty() && !m_button.text().isEmpty())
        return m_button.text().replace(mnemonic, "\\1");
    return QAccessibleWidget::text(kind);
}

QString AccessibleButton::ownAction() const
{
    // The menu comes first, so a checkable button that has one offers to show it, not to toggle.
    if (hasMenu(m_button))
        return showMenuAction();
    return m_button.isCheckable() ? toggleAction() : pressAction();
}

QStringList AccessibleButton::actionNames() const
{
    const QStringList others = QAccessibleWidget::actionNames();
    // A disabled button doesn't offer its own action, since a click would do nothing.
    return m_button.isEnabled() ? QStringList(ownAction()) + others : others;
}

void AccessibleButton::doAction(const QString &name)
{
    // Presses the button visibly and returns before the click is done, so a slot that opens a
    // dialog doesn't hold up the caller.
    if (name == ownAction())
        m_button.animateClick();
    else
        QAccessibleWidget::doAction(name);
}

QStringList AccessibleButton::keyBindingsForAction(const QString &name) const
{
    const QString keys = text(QAccessible::Accelerator);
    // The shortcut clicks the button, so it belongs to no other action, such as setting the focus.
    return name == ownAction() && !keys.isEmpty() ? QStringList(keys) : QStringList();
}
