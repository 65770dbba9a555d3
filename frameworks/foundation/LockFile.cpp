/*
 * Guards a file with two signs at once: a flock on the open ".lock" file, and a property list
 * inside it that names process, user and machine. lock() opens the file, tries the flock, checks
 * that the path still names the opened file, and then judges the recorded holder before it writes
 * its own record and keeps the descriptor in m_file. Since takeOver() can remove the name under a
 * living holder, unlock() compares path and descriptor before it deletes.
 */
#include "LockFile.h"

#include <fcntl.h>
#include <map>
#include <sys/file.h>

#include <QFile>
#include <QSysInfo>

#include "PropertyList.h"
#include "fileContents.h"
#include "fileError.h"
#include "openFiles.h"

namespace fs = std::filesystem;

namespace {

// The hardware address of the first network device that has one.
QString machineIdentifier()
{
    std::error_code noDevices;
    std::map<fs::path, QByteArray> addresses;
    for (const fs::directory_entry &device : fs::directory_iterator("/sys/class/net", noDevices)) {
        QFile file(device.path() / "address");
        const QByteArray address = file.open(QFile::ReadOnly) ? file.readAll().trimmed() : QByteArray();
        // "00:00:00:00:00:00" has 12 zeros and 5 colons in 17 characters, so a device without a
        // real address drops out, as does an empty text.
        if (address.count('0') + address.count(':') < address.size())
            addresses.emplace(device.path(), address);
    }
    return addresses.empty() ? QString() : QString::fromLatin1(addresses.begin()->second);
}

// Many machines have this name.
QString hostName()
{
    const QString name = QSysInfo::machineHostName();
    return name == u"localhost" ? QString() : name;
}

// A lock of this machine that the system has given back, or one that was never finished.
bool isLeftBehind(const QByteArray &holder)
{
    const QVariantMap values = PropertyList::read(holder).toMap();
    const auto matches = [&](const char *key, const QString &own) {
        return !own.isEmpty() && values[key] == own;
    };
    return holder.isEmpty() || matches("hostIdentifier", machineIdentifier())
        || matches("hostName", hostName());
}

// The system keeps a process, and with it the lock, until a silent disk has answered.
bool hasEnded(const QByteArray &holder)
{
    const int process = PropertyList::read(holder).toMap().value("processNumber").toInt();
    QFile status("/proc/" + QString::number(process) + "/status");
    // Z marks a zombie. Without a process number the path is /proc/0/status, which doesn't open,
    // so the holder counts as running.
    return status.open(QFile::ReadOnly) && status.readAll().contains("\nState:\tZ");
}

} // namespace

LockFile::LockFile(const fs::path &locked)
    : m_path(fs::path(locked) += ".lock")
{
}

LockFile::~LockFile()
{
    unlock();
}

bool LockFile::lock()
{
    fs::create_directories(m_path.parent_path());
    for (;;) {
        FileDescriptor file(open(m_path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
        if (!file.isOpen())
            throwFileError("Can't lock", m_path);
        const bool isFree = !flock(file, LOCK_EX | LOCK_NB);
        if (!isFree && errno != EWOULDBLOCK)
            throwFileError("Can't lock", m_path);
        // Its last holder may have removed it since it was opened.
        if (!isNameOf(m_path, file))
            continue;
        const QByteArray holder = fileContents(m_path).value_or(QByteArray());
        // A flock of another machine may not show here, so a foreign record refuses even a free
        // file. An empty record under a held flock refuses too: its holder may be about to write
        // it.
        if (!isLeftBehind(holder) || (!isFree && !hasEnded(holder)))
            return false;
        if (!isFree) {
            // The zombie's flock stays with the nameless file; the next round creates a new one.
            unlink(m_path.c_str());
            continue;
        }
        writeHolder(file);
        m_file = std::move(file);
        return true;
    }
}

void LockFile::takeOver()
{
    do
        fs::remove(m_path);
    while (!lock());
}

void LockFile::unlock()
{
    // Removed while the flock is still held. After closing, the name could already belong to the
    // next holder.
    if (m_file.isOpen() && isNameOf(m_path, m_file))
        unlink(m_path.c_str());
    m_file = FileDescriptor();
}

void LockFile::writeHolder(int file) const
{
    QVariantMap holder{{"processNumber", getpid()}, {"userName", qEnvironmentVariable("USER")}};
    if (const QString machine = machineIdentifier(); !machine.isEmpty())
        holder["hostIdentifier"] = machine;
    if (const QString name = hostName(); !name.isEmpty())
        holder["hostName"] = name;
    const QByteArray bytes = PropertyList::toXml(holder);
    // Emptied first, or the tail of a longer old record would remain.
    if (ftruncate(file, 0) || pwrite(file, bytes.data(), bytes.size(), 0) != bytes.size())
        throwFileError("Can't lock", m_path);
}
