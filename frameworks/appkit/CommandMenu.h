#pragma once

#include <QMenu>
#include <QPointer>

// A menu of commands, in a menu bar or beside the pointer. While it shows, it greys what can't be done now.
class CommandMenu : public QMenu {
    Q_OBJECT

public:
    explicit CommandMenu(const QString &title = {}, QWidget *parent = nullptr);

    QAction *addCommand(const QString &command);
    CommandMenu *addSubmenu(const QString &title);

private:
    void validate();
    void greyWhatCannotRun();

    QList<std::pair<QString, QPointer<QAction>>> m_commands;
};
