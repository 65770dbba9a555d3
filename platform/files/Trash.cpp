#include "Trash.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QStandardPaths>

#include "FileDescriptor.h"
#include "KXFSRef.h"
#include "fileContents.h"
#include "fileError.h"
#include "files.h"
#include "freeNames.h"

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

// For nobody else's eyes.
void makeFolder(const fs::path &folder)
{
    if (mkdir(folder.c_str(), 0700) && errno != EEXIST)
        throwFileError("Can't make", folder);
}

fs::path homeTrash()
{
    const fs::path data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation).toStdString();
    fs::create_directories(data);
    return data / "Trash";
}

// Each volume has its own, so that nothing is copied.
fs::path trashFor(const fs::path &file)
{
    const fs::path home = homeTrash();
    if (deviceOf(home.parent_path()) == deviceOf(file.parent_path()))
        return home;
    const fs::path top = topOfVolume(file.parent_path());
    const std::string user = std::to_string(getuid());
    return isSafeForAll(top / ".Trash") ? top / ".Trash" / user : top / (".Trash-" + user);
}

fs::path infoOf(const fs::path &trashed)
{
    fs::path info = trashed.parent_path().parent_path() / "info" / trashed.filename();
    return info += ".trashinfo";
}

// False when there is one for another item of that name.
bool writeInfo(const fs::path &trashed, const fs::path &file)
{
    const fs::path info = infoOf(trashed);
    const FileDescriptor descriptor(open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!descriptor.isOpen()) {
        if (errno == EEXIST)
            return false;
        throwFileError("Can't write", info);
    }
    // At the top of a volume, paths begin there, since it may be mounted elsewhere next time.
    const fs::path trash = info.parent_path().parent_path();
    const bool isAtHome = trash == homeTrash();
    const fs::path path = isAtHome ? file : file.lexically_relative(topOfVolume(file.parent_path()));
    const QByteArray text =
        "[Trash Info]\nPath=" + QByteArray::fromStdString(path.native()).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toLatin1() + '\n';
    writeBytes(descriptor, text.data(), text.size(), info);
    return true;
}

// Where the item can go, with all that belongs to it; its info is there already.
fs::path reservePlace(const fs::path &trash, const fs::path &file)
{
    // Room for a number and ".trashinfo" in a name of 255 bytes.
    constexpr size_t longest = 235;
    const std::string extension = file.extension().string().substr(0, longest);
    const std::string stem = file.stem().string().substr(0, longest - extension.size());
    std::string name = stem + extension;
    for (int number = 2;; ++number) {
        const fs::path trashed = trash / "files" / name;
        if (!isTaken(trashed) && std::ranges::none_of(files::companions(trashed), isTaken)
            && writeInfo(trashed, file))
            return trashed;
        name = stem + '.' + std::to_string(number) + extension;
    }
}

} // namespace

fs::path Trash::moveToTrash(const fs::path &path)
{
    const fs::path file = fs::canonical(fs::absolute(path).parent_path()) / path.filename();
    const fs::path trash = trashFor(file);
    for (const fs::path &folder : {trash, trash / "files", trash / "info"})
        makeFolder(folder);

    const fs::path trashed = reservePlace(trash, file);
    try {
        files::move(file, trashed);
    } catch (const fs::filesystem_error &) {
        // Where only a companion stayed behind, the item is in the trash all the same.
        if (!isTaken(trashed)) {
            fs::remove(infoOf(trashed));
            throw;
        }
    }
    const auto before = files::companions(file);
    const auto now = files::companions(trashed);
    for (size_t i = 0; i < now.size(); ++i) {
        if (now[i] != trashed && isTaken(now[i]))
            writeInfo(now[i], before[i]);
    }
    KXFSRef::moved(path, trashed);
    return trashed;
}

void Trash::restore(const fs::path &trashed, const fs::path &path)
{
    files::move(trashed, path);
    fs::remove(infoOf(trashed));
    for (const fs::path &companion : files::companions(trashed)) {
        if (!isTaken(companion))
            fs::remove(infoOf(companion));
    }
    KXFSRef::moved(trashed, path);
}

bool Trash::contains(const fs::path &path)
{
    std::error_code error;
    return fs::exists(infoOf(path), error);
}
