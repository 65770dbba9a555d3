#pragma once

#include <optional>

#include "CommandTarget.h"

class QKeyEvent;
class QWidget;

// What a text field makes of the editing commands. Nothing for other widgets and other commands.
std::optional<Command> textCommand(QWidget *focus, const QString &name);

// Whether a text field has the keys of the window, and is this widget or in it.
bool hasCursor(const QWidget &pane);

// Whether a key is the focused widget's own, so that no command may take it: typing, and Space on a button.
bool keepsKey(QWidget *focus, const QKeyEvent &key);
