#pragma once

#include <deque>
#include <filesystem>
#include <functional>
#include <vector>

#include <QLocalServer>

#include "LockFile.h"

// Lets one program run for each user: a second start hands what it was given to the first, and ends.
class AppInstance {
public:
    struct Message {
        enum class Kind : quint8 {
            Files, // from a file manager or a command line; none from a launcher
            Service, // a path that the user has in the text of another program
            Clipboard, // the same, where only a window may read what was copied
        };
        Kind kind = Kind::Files;
        std::vector<std::filesystem::path> paths = {};
        QByteArray callback = {}; // the address with which a web browser ends a sign-in
        QByteArray activation = {}; // the desktop's leave to bring a window to the front; handOver() adds it

        bool operator==(const Message &) const = default;
    };
    using Receiver = std::function<void(const Message &)>;

    AppInstance();

    // True when a running program took it. Otherwise this is the running program from now on. One that is
    // just starting or quitting is waited for, one that hangs is not.
    bool handOver(const Message &message);
    // What later starts hand over comes here, one message after the other, however long the receiver takes.
    void setReceiver(Receiver receiver);
    // Later starts wait until this object has ended.
    void stopListening();

private:
    bool becomeFirst(bool byForce);
    void listen();
    void read(QLocalSocket &socket);
    void deliver();

    LockFile m_lock;
    QLocalServer m_server;
    Receiver m_receiver;
    std::deque<Message> m_waiting;
    bool m_isDelivering = false;
};
