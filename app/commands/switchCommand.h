#pragma once

#include "CommandTarget.h"
#include "Setting.h"

// A check item that stands for a setting.
inline Command &addSwitchCommand(CommandTarget &target, const QString &name, Setting<bool> &setting)
{
    Command &command = target.addCommand(name, [&setting] { setting.set(!setting()); });
    command.checked = [&setting] { return setting(); };
    return command;
}
