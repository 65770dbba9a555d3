#include "AppInstance.h"

#include <thread>

#include <QDataStream>
#include <QDeadlineTimer>
#include <QFile>
#include <QGuiApplication>
#include <QLocalSocket>
#include <QScopedValueRollback>
#include <QStandardPaths>

#include "onMainThread.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Message = AppInstance::Message;

namespace {

constexpr auto patience = 10s;
constexpr auto pauseBetweenTries = 20ms;
constexpr char taken = '1';

// In a folder that only this user can enter.
QString socketPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/org.vosk.vosk";
}

fs::path pathOf(const QString &name)
{
    return QFile::encodeName(name).toStdString();
}

// Wayland's desktops give it to the program that the user starts. The second name is an older one.
QByteArray activationToken()
{
    const QByteArray token = qgetenv("XDG_ACTIVATION_TOKEN");
    return token.isEmpty() ? qgetenv("DESKTOP_STARTUP_ID") : token;
}

// Qt looks for it there when the next window is activated. Without any it would ask the desktop for nothing
// while another program is in front. One that the desktop doesn't know makes it mark the window at least.
void useActivationToken(const QByteArray &token)
{
    if (!token.isEmpty())
        qputenv("XDG_ACTIVATION_TOKEN", token);
    else if (!QGuiApplication::focusWindow())
        qputenv("XDG_ACTIVATION_TOKEN", "none");
    else
        qunsetenv("XDG_ACTIVATION_TOKEN");
}

bool send(const Message &message, const QDeadlineTimer &deadline)
{
    QLocalSocket socket;
    socket.connectToServer(socketPath());
    if (!socket.waitForConnected(int(deadline.remainingTime())))
        return false;
    QByteArrayList paths;
    for (const fs::path &path : message.paths)
        paths.append(QByteArray::fromStdString(path));
    QDataStream stream(&socket);
    stream << message.kind << paths << message.callback << activationToken();
    return socket.waitForReadyRead(int(deadline.remainingTime())) && socket.read(1) == QByteArray(1, taken);
}

// None until all of it has arrived.
std::optional<Message> receive(QLocalSocket &socket)
{
    QDataStream stream(&socket);
    Message message;
    QByteArrayList paths;
    stream.startTransaction();
    stream >> message.kind >> paths >> message.callback >> message.activation;
    if (!stream.commitTransaction())
        return std::nullopt;
    for (const QByteArray &path : paths)
        message.paths.emplace_back(path.toStdString());
    return message;
}

} // namespace

AppInstance::AppInstance()
    : m_lock(pathOf(socketPath()))
{
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] {
        QLocalSocket *socket = m_server.nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QLocalSocket::readyRead, socket, [this, socket] { read(*socket); });
    });
}

bool AppInstance::handOver(const Message &message)
{
    const QDeadlineTimer deadline(patience);
    while (!becomeFirst(deadline.hasExpired())) {
        if (send(message, deadline))
            return true;
        std::this_thread::sleep_for(pauseBetweenTries);
    }
    listen();
    return false;
}

// A file manager may start the program for many files at once. The lock decides among them.
bool AppInstance::becomeFirst(bool byForce)
{
    try {
        if (!byForce)
            return m_lock.lock();
        m_lock.takeOver();
    } catch (const fs::filesystem_error &error) {
        qWarning("%s", error.what()); // two programs are better than none
    }
    return true;
}

// A server removes its name at its end, when that may be another program's. So it gets the common one later.
void AppInstance::listen()
{
    const QString ownPath = socketPath() + '.' + QString::number(getpid());
    QLocalServer::removeServer(ownPath);
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    std::error_code ignored;
    if (m_server.listen(ownPath))
        fs::rename(pathOf(ownPath), pathOf(socketPath()), ignored);
}

void AppInstance::read(QLocalSocket &socket)
{
    const std::optional<Message> message = receive(socket);
    if (!message || !m_server.isListening())
        return;
    // A sender that has given up opens its files itself.
    if (socket.write(&taken, 1) != 1 || !socket.flush())
        return;
    m_waiting.push_back(*message);
    // Not from here: the socket may end while the receiver asks the user something.
    onMainThread(&m_server, [this] { deliver(); });
}

void AppInstance::setReceiver(Receiver receiver)
{
    m_receiver = std::move(receiver);
    onMainThread(&m_server, [this] { deliver(); });
}

void AppInstance::deliver()
{
    if (m_isDelivering || !m_receiver)
        return;
    const QScopedValueRollback guard(m_isDelivering, true);
    while (!m_waiting.empty()) {
        const Message message = std::move(m_waiting.front());
        m_waiting.pop_front();
        useActivationToken(message.activation);
        m_receiver(message);
    }
}

void AppInstance::stopListening()
{
    m_server.close();
    m_waiting.clear();
}
