#pragma once

#include <QList>
#include <QString>

class ActionRouter;

// Gives the program's commands their titles and keys, and every window the same menu bar.
void makeMainMenu(ActionRouter &actions);

// The commands of a menu that have a key, for the help book.
struct MenuShortcuts {
    QString title;
    QList<std::pair<QString, QString>> commands; // title and key
};
QList<MenuShortcuts> menuShortcuts();
