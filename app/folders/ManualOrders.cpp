#include "ManualOrders.h"

#include "KXFSRef.h"
#include "Notifier.h"
#include "VolumeTable.h"
#include "isInside.h"
#include "text.h"

#include <QSet>

namespace fs = std::filesystem;

namespace {

// No path holds it. One stands before each name and behind the last.
constexpr char separator = 0;

// Has the paths of folders by their identity. All other keys are paths.
const QString foldersKey = "folders";

// Numbers of devices change. Empty when the folder can't be told from a later one.
QString identityOf(const fs::path &folder)
{
    const FileIdentity identity = KXFSRef::known(folder).identity();
    const auto volume = VolumeTable::shared().volumeOf(folder);
    const bool isLasting = identity.birthTime && volume && volume->keepsIdentities();
    return isLasting ? QString("%1 %2").arg(identity.inode).arg(identity.birthTime) : QString();
}

ManualOrders::Paths foldersOf(const QString &key)
{
    ManualOrders::Paths folders;
    for (const QString &path : key.split(' '))
        folders.emplace_back(QByteArray::fromPercentEncoding(path.toLatin1()).toStdString());
    return folders;
}

// Below the first folder, so that most orders needn't change when a folder gets another name.
QByteArray nameIn(const fs::path &folder, const fs::path &image)
{
    const std::string inside = folder == "/" ? "/" : folder.native() + '/';
    const std::string &path = image.native();
    return QByteArray::fromStdString(path.starts_with(inside) ? path.substr(inside.size()) : path);
}

} // namespace

// Their bytes, whatever those are.
QString ManualOrders::keyOf(const Paths &folders)
{
    QByteArrayList paths;
    for (const fs::path &folder : folders)
        paths.append(QByteArray::fromStdString(folder).toPercentEncoding("/"));
    return paths.join(' ');
}

void ManualOrders::finish()
{
    if (m_file)
        m_file->finish();
}

Settings &ManualOrders::file()
{
    if (!m_file) {
        m_file.emplace(programFolders::data() / "orders.plist");
        QObject::connect(
            &*m_file, &Settings::saveFailed, &*m_file,
            [](const QString &reason) {
                Notifier::warn(text("The order of the images can't be saved."), reason);
            },
            Qt::SingleShotConnection);
    }
    return *m_file;
}

// Somebody may have renamed it since the order was made.
void ManualOrders::follow(const fs::path &folder)
{
    const QString before = file().value(foldersKey).toMap().value(identityOf(folder)).toString();
    if (!before.isEmpty() && before != keyOf({folder}))
        moved(foldersOf(before).front(), folder);
}

void ManualOrders::remember(const Paths &folders)
{
    QVariantMap known = file().value(foldersKey).toMap();
    for (const fs::path &folder : folders) {
        if (const QString identity = identityOf(folder); !identity.isEmpty())
            known[identity] = keyOf({folder});
    }
    file().set(foldersKey, known);
}

QByteArrayList ManualOrders::names(const Paths &folders)
{
    QByteArrayList names = stored(folders).split(separator);
    names.removeAll({});
    return names;
}

QHash<QByteArray, double> ManualOrders::places(const Paths &folders)
{
    for (const fs::path &folder : folders)
        follow(folder);
    QHash<QByteArray, double> places;
    for (const QByteArray &name : names(folders))
        places.insert(QByteArray::fromStdString(folders.front() / name.toStdString()), double(places.size()));
    if (!places.isEmpty())
        remember(folders);
    return places;
}

void ManualOrders::set(const Paths &folders, const Paths &images)
{
    for (const fs::path &folder : folders)
        follow(folder);
    QByteArrayList shown;
    for (const fs::path &image : images)
        shown.append(nameIn(folders.front(), image));
    const QSet<QByteArray> isShown(shown.cbegin(), shown.cend());
    QHash<QByteArray, QByteArrayList> followers;
    QByteArray leader;
    for (const QByteArray &name : names(folders)) {
        if (isShown.contains(name))
            leader = name;
        else
            followers[leader].append(name);
    }
    QByteArrayList all = followers.take({});
    for (const QByteArray &name : std::as_const(shown)) {
        all.append(name);
        all += followers.take(name);
    }
    file().set(keyOf(folders), separator + all.join(separator) + separator);
    remember(folders);
}

void ManualOrders::restore(const Paths &folders, const QByteArray &stored)
{
    file().set(keyOf(folders), stored.isEmpty() ? QVariant() : stored);
}

void ManualOrders::moved(const fs::path &from, const fs::path &to)
{
    QVariantMap orders = file().values();
    QVariantMap known = orders.take(foldersKey).toMap();
    for (QVariant &folder : known)
        folder = keyOf({afterMove(foldersOf(folder.toString()).front(), from, to)});
    if (!known.isEmpty())
        file().set(foldersKey, known);
    for (auto order = orders.begin(); order != orders.end(); ++order) {
        Paths folders = foldersOf(order.key());
        QByteArray names = order->toByteArray();
        for (const char end : {separator, '/'})
            names.replace(separator + nameIn(folders.front(), from) + end,
                separator + nameIn(folders.front(), to) + end);
        for (fs::path &folder : folders)
            folder = afterMove(folder, from, to);
        const QString key = keyOf(folders);
        if (key != order.key())
            file().set(order.key(), {});
        else if (names == order->toByteArray())
            continue; // it may be that of an earlier folder there, and replaced by now
        file().set(key, names);
    }
}
