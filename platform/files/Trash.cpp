#include "Trash.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QScopeGuard>
#include <QStandardPaths>

#include "AccessRights.h"
#include "AppleDouble.h"
#include "FileDescriptor.h"
#include "KXFSRef.h"
#include "VolumeTable.h"
#include "fileContents.h"
#include "fileError.h"
#include "freeNames.h"
#include "openFiles.h"
#include "programFolders.h"

namespace fs = std::filesystem;

// A folder for trash has two of its own: "files" holds what was thrown away, and "info" tells of each item
// where it came from.
namespace {

dev_t deviceOf(const fs::path &path)
{
    struct stat status;
    if (stat(path.c_str(), &status))
        throwFileError("Can't read", path);
    return status.st_dev;
}

// Subvolumes of one btrfs have devices of their own, but only the trash of the whole is emptied.
bool areOnOneDisk(const fs::path &folder, const fs::path &other)
{
    const auto a = VolumeTable::shared().volumeOf(folder), b = VolumeTable::shared().volumeOf(other);
    return deviceOf(folder) == deviceOf(other) || (a && b && a->type == "btrfs" && a->device == b->device);
}

fs::path topOfVolume(fs::path folder)
{
    const dev_t device = deviceOf(folder);
    while (folder.has_relative_path() && deviceOf(folder.parent_path()) == device)
        folder = folder.parent_path();
    return folder;
}

// Only in a sticky folder nobody can remove what belongs to others.
bool isSafeForAll(const fs::path &folder)
{
    struct stat status;
    return !lstat(folder.c_str(), &status) && S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX);
}

// Others may have put a folder there that the user shares with them.
void keepOthersOut(int folder)
{
    struct stat status;
    if (!fstat(folder, &status) && S_ISDIR(status.st_mode) && status.st_mode & 077)
        AccessRights::makePrivate(pathOfOpenFile(folder)); // as far as the file system knows rights
}

// For nobody else's eyes. On a shared disk, somebody may have prepared a link or a folder of that name.
void makeOwnFolder(const fs::path &folder)
{
    struct stat status;
    const bool isNew = !mkdir(folder.c_str(), 0700);
    if ((!isNew && errno != EEXIST) || lstat(folder.c_str(), &status))
        throwFileError("Can't make", folder);
    if (S_ISDIR(status.st_mode) && (isNew || status.st_uid == geteuid()))
        return keepOthersOut(FileDescriptor(open(folder.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC)));
    // Where a file system knows no owners, all has the same one, whoever made it.
    const fs::path probe = hiddenSibling(folder);
    struct stat own;
    const bool isOwn = S_ISDIR(status.st_mode) && !mkdir(probe.c_str(), 0700) && !lstat(probe.c_str(), &own)
        && own.st_uid == status.st_uid;
    rmdir(probe.c_str());
    if (!isOwn)
        throw fs::filesystem_error("Not our own", folder, make_error_code(std::errc::permission_denied));
}

fs::path infoOf(const fs::path &trashed)
{
    fs::path info = trashed.parent_path().parent_path() / "info" / trashed.filename();
    return info += ".trashinfo";
}

// Each name that a group may have there, the item last.
std::vector<fs::path> namesInTrash(const FileGroup &group)
{
    std::vector<fs::path> paths;
    for (const FileGroup::Sidecar &sidecar : group.sidecars)
        paths.insert(paths.end(), {AppleDouble::pathFor(sidecar.path), sidecar.path});
    paths.insert(paths.end(), {AppleDouble::pathFor(group.item), group.item});
    return paths;
}

void strikeOutUnlessThere(const fs::path &trashed)
{
    if (!FileState::read(trashed))
        unlink(infoOf(trashed).c_str());
}

fs::path notesFolder()
{
    return programFolders::data() / "trashed";
}

} // namespace

Trash::Trash(const fs::path &folder)
    : m_folder(fs::canonical(folder))
{
    const fs::path data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation).toStdString();
    fs::create_directories(data);
    if (areOnOneDisk(fs::canonical(data), m_folder)) {
        m_trash = fs::weakly_canonical(data / "Trash"); // a link here is the user's own doing
    } else {
        const fs::path top = topOfVolume(m_folder);
        const std::string user = std::to_string(getuid());
        m_trash = isSafeForAll(top / ".Trash") ? top / ".Trash" / user : top / (".Trash-" + user);
        m_folder = m_folder.lexically_relative(top); // it may be mounted elsewhere next time
    }
    for (const fs::path &own : {m_trash, m_trash / "files", m_trash / "info"})
        makeOwnFolder(own);
}

// False when there is one for another item of that name.
bool Trash::writeInfo(const fs::path &trashed, const fs::path &name) const
{
    const fs::path info = infoOf(trashed);
    const FileDescriptor descriptor(open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!descriptor.isOpen()) {
        if (errno == EEXIST)
            return false;
        throwFileError("Can't write", info);
    }
    const QByteArray text = "[Trash Info]\nPath="
        + QByteArray::fromStdString((m_folder / name).lexically_normal()).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toLatin1() + '\n';
    auto unlessWritten = qScopeGuard([&] { unlink(info.c_str()); });
    writeBytes(descriptor, text.data(), text.size(), info);
    unlessWritten.dismiss();
    return true;
}

fs::path Trash::reservePlace(const FileGroup &group, WorkNote &note) const
{
    // Room for "._", a number, ".supplemental-metadata.json" and ".trashinfo" in a name of 255 bytes.
    constexpr size_t longest = 208;
    const std::string extension = shortened(group.item.extension(), longest / 2);
    const std::string stem = shortened(group.item.stem(), longest - extension.size());
    const auto isUsed = [](const fs::path &path) { return isTaken(path) || isTaken(infoOf(path)); };
    for (int number = 1;; ++number) {
        const std::string name = stem + (number > 1 ? '.' + std::to_string(number) : "") + extension;
        const FileGroup trashed = group.at(m_trash / "files" / name);
        const std::vector<fs::path> places = namesInTrash(trashed);
        if (std::ranges::any_of(places, isUsed))
            continue;
        Trash::note(trashed, note);
        if (!writeInfo(trashed.item, group.item.filename()))
            continue;
        auto unlessWritten = qScopeGuard([&] { forget(trashed); });
        const std::vector<fs::path> files = namesInTrash(group);
        for (size_t i = 0; i + 1 < files.size(); ++i) {
            if (isRegularFile(files[i]))
                writeInfo(places[i], files[i].filename());
        }
        unlessWritten.dismiss();
        return trashed.item;
    }
}

void Trash::take(const fs::path &file, const fs::path &place)
{
    const FileDescriptor folder(open(place.parent_path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    struct stat taken, taking;
    if (lstat(file.c_str(), &taken) || fstat(folder, &taking))
        throwFileError("Can't move", file);
    // Where a file system knows no owners, all has the same one.
    if (taking.st_uid != geteuid() && taking.st_uid != taken.st_uid)
        refuseStranger(place.parent_path());
    keepOthersOut(folder);
    renameToFree(file, pathOfOpenFile(folder) / place.filename());
}

void Trash::forget(const FileGroup &trashed)
{
    std::ranges::for_each(namesInTrash(trashed), strikeOutUnlessThere);
}

void Trash::note(const FileGroup &trashed, WorkNote &note)
{
    if (!note.isOpen())
        note = WorkNote::inFolder(notesFolder());
    QByteArray text;
    for (const fs::path &path : namesInTrash(trashed))
        text += QByteArray::fromStdString(path) + '\0';
    note.append(text);
}

void Trash::forgetLeftovers()
{
    WorkNote::takeUpAll(notesFolder(), [](const WorkNote &, const QByteArray &text) {
        bool areThere = true;
        QByteArrayList places = text.split('\0');
        places.removeLast(); // half a path, or nothing
        for (const QByteArray &place : places) {
            const fs::path path = place.toStdString();
            areThere &= isRealFolder(path.parent_path());
            strikeOutUnlessThere(path);
        }
        return areThere;
    });
}

bool Trash::contains(const fs::path &path)
{
    std::error_code error;
    return path.parent_path().filename() == "files" && fs::exists(infoOf(path), error);
}

bool Trash::isInTrash(const fs::path &path)
{
    const fs::path files = path.parent_path();
    const fs::path trash = files.parent_path(); // which may be a user's part of all users' trash
    return files.filename() == "files" && (isTrash(trash) || isTrash(trash.parent_path()));
}

bool Trash::isOfVolume(const fs::path &place)
{
    const fs::path trash = place.parent_path().parent_path();
    return trash.filename().native().starts_with(".Trash-") || trash.parent_path().filename() == ".Trash";
}

bool Trash::isTrash(const fs::path &folder)
{
    const std::string name = folder.filename();
    if (name != "Trash")
        return name == ".Trash" || name == ".Trashes" || name.starts_with(".Trash-");
    return folder.native().ends_with("/.local/share/Trash")
        || folder.parent_path()
        == QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation).toStdString();
}
