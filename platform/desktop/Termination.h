#pragma once

#include <functional>

#include <QSocketNotifier>

#include "FileDescriptor.h"

// Lets the program end in good order when the system asks it to: at the end of a session, or by Ctrl+C.
class Termination {
public:
    explicit Termination(std::function<void()> asked);
    ~Termination();
    Termination(const Termination &) = delete;
    Termination &operator=(const Termination &) = delete;

private:
    const FileDescriptor m_event;
    QSocketNotifier m_notifier;
};
