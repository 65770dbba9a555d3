#include "CommandMenu.h"

#include <QAction>

#include "ActionRouter.h"

CommandMenu::CommandMenu(const QString &title, QWidget *parent)
    : QMenu(title, parent)
{
    connect(this, &QMenu::aboutToShow, this, &CommandMenu::validate);
    connect(ActionRouter::sharedRouter(), &ActionRouter::changed, this, [this] {
        if (isVisible())
            greyWhatCannotRun();
    });
}

QAction *CommandMenu::addCommand(const QString &command)
{
    QAction *action = ActionRouter::sharedRouter()->action(command);
    addAction(action);
    m_commands.append({command, action});
    return action;
}

CommandMenu *CommandMenu::addSubmenu(const QString &title)
{
    auto *menu = new CommandMenu(title, this);
    addMenu(menu);
    return menu;
}

void CommandMenu::validate()
{
    for (const auto &[command, action] : m_commands)
        ActionRouter::sharedRouter()->validate(action, command);
}

// The titles stay while the menu is open, and with them the letters that it was given.
void CommandMenu::greyWhatCannotRun()
{
    for (const auto &[command, action] : m_commands)
        action->setEnabled(ActionRouter::sharedRouter()->canRun(command));
}
