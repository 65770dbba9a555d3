/*
 * Passes the arguments of a second start to the running program over a local socket. The sender
 * writes a list of byte arrays and waits for one byte as the receipt. handOver() has to come
 * before listen(), which removes the socket's name even if another program still listens there.
 */
#include "AppInstance.h"

#include <QDataStream>
#include <QLocalSocket>
#include <QStandardPaths>

namespace {

// Counts once for the connection and once for the answer, so a start may wait for about twice as
// long.
constexpr int patience = 3000; // milliseconds
constexpr char taken = '1';

// A folder that only this user can enter.
QString socketPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/org.vosk.vosk";
}

} // namespace

bool AppInstance::handOver(const Arguments &arguments)
{
    QLocalSocket socket;
    socket.connectToServer(socketPath());
    if (!socket.waitForConnected(patience))
        return false;
    QByteArrayList list;
    for (const std::string &argument : arguments)
        list.append(QByteArray::fromStdString(argument));
    QDataStream stream(&socket);
    stream << list;
    // A program that hangs takes nothing.
    return socket.waitForReadyRead(patience) && socket.read(1) == QByteArray(1, taken);
}

void AppInstance::listen(std::function<void(const Arguments &)> opened)
{
    // What a program left behind that was killed. One that runs would have answered.
    QLocalServer::removeServer(socketPath());
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    m_server.listen(socketPath());
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this, opened] {
        QLocalSocket *socket = m_server.nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QLocalSocket::readyRead, socket, [socket, opened] {
            QDataStream stream(socket);
            QByteArrayList list;
            stream.startTransaction();
            stream >> list;
            // The list may arrive in pieces. An incomplete one is rolled back and read from its
            // beginning when more bytes come.
            if (!stream.commitTransaction())
                return;
            socket->write(&taken, 1);
            // The receipt leaves before the arguments are opened, as slow work there could outlast
            // the sender's patience.
            socket->flush();
            Arguments arguments;
            for (const QByteArray &argument : list)
                arguments.push_back(argument.toStdString());
            opened(arguments);
        });
    });
}
