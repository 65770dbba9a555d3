#include "CommandTarget.h"

Command &CommandTarget::addCommand(
    const QString &name, std::function<void()> run, std::function<bool()> enabled)
{
    return m_commands[name] = Command{.run = std::move(run), .enabled = std::move(enabled)};
}

const Command *CommandTarget::command(const QString &name) const
{
    const auto found = m_commands.find(name);
    return found == m_commands.end() ? nullptr : &found->second;
}
