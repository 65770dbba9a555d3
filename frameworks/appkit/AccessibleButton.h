#pragma once

#include <QAccessibleWidget>

class QAbstractButton;

// A button as a screen reader sees it. Qt's own turn the mark when they are toggled, which is no click, so
// that nothing would happen.
class AccessibleButton : public QAccessibleWidget {
public:
    explicit AccessibleButton(QAbstractButton &button);

    // For QAccessible::installFactory.
    static QAccessibleInterface *make(const QString &className, QObject *object);

    QAccessible::Role role() const override;
    QAccessible::State state() const override;
    QString text(QAccessible::Text kind) const override;
    QStringList actionNames() const override;
    void doAction(const QString &name) override;
    QStringList keyBindingsForAction(const QString &name) const override;

private:
    // Asked each time, since a button of the toolbar learns late whether it has a mark.
    QString ownAction() const;

    QAbstractButton &m_button;
};
