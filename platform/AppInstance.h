#pragma once

#include <functional>
#include <string>
#include <vector>

#include <QLocalServer>

// Lets one program run for each user: a second start hands what it was given to the first, and ends.
class AppInstance {
public:
    using Arguments = std::vector<std::string>;

    // True when a running program took them.
    bool handOver(const Arguments &arguments);
    // What later starts hand over comes here, until this object ends.
    void listen(std::function<void(const Arguments &)> opened);

private:
    QLocalServer m_server;
};
