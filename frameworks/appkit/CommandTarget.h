#pragma once

#include <functional>
#include <map>

#include <QString>

struct Command {
    std::function<void()> run;
    std::function<bool()> enabled = {}; // always, when empty
    std::function<bool()> checked = {}; // shown as a check mark or a pressed button
    std::function<QString()> title = {}; // for a title that changes

    bool canRun() const { return !enabled || enabled(); }
};

// Whoever takes commands: windows, panes, views. ActionRouter finds them by the widget that has the focus.
class CommandTarget {
public:
    CommandTarget() = default;
    virtual ~CommandTarget() = default;
    CommandTarget(const CommandTarget &) = delete;
    CommandTarget &operator=(const CommandTarget &) = delete;

    // A name that is there already gets the new meaning: so does a subclass replace what its base does.
    Command &addCommand(const QString &name, std::function<void()> run, std::function<bool()> enabled = {});
    const Command *command(const QString &name) const;

private:
    std::map<QString, Command> m_commands;
};
