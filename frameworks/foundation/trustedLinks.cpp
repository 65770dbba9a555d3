#include "trustedLinks.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <string>

#include <linux/magic.h>
#include <linux/openat2.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include "fileError.h"
#include "isInside.h"
#include "openFiles.h"

namespace fs = std::filesystem;

namespace {

struct DisksOfOthers {
    std::mutex mutex;
    std::vector<fs::path> paths;

    static DisksOfOthers &shared()
    {
        // It never ends: a dead disk may answer a worker while the process does.
        static DisksOfOthers &disks = *new DisksOfOthers;
        return disks;
    }
    bool hold(const fs::path &place)
    {
        std::lock_guard lock(mutex);
        return std::ranges::any_of(paths, [&](const fs::path &disk) { return isInside(place, disk); });
    }
};

FileDescriptor refuse(int error)
{
    errno = error;
    return FileDescriptor();
}

bool isOnDiskOfOthers(int folder)
{
    std::error_code unknown;
    return DisksOfOthers::shared().hold(fs::read_symlink(pathOfOpenFile(folder), unknown));
}

bool isOnDiskOfOthers(const fs::path &entry)
{
    return isOnDiskOfOthers(FileDescriptor(open(entry.parent_path().c_str(), O_PATH | O_CLOEXEC)));
}

// The system's count as own ones.
bool isOwn(const struct stat &link)
{
    return link.st_uid == geteuid() || link.st_uid == 0;
}

// In a container the system's links may look like those of strangers.
bool isOnTheWayHome(const struct stat &link)
{
    const char *home = getenv("HOME");
    for (fs::path path = home ? home : ""; path.has_relative_path(); path = path.parent_path()) {
        struct stat status;
        if (!lstat(path.c_str(), &status) && status.st_dev == link.st_dev && status.st_ino == link.st_ino)
            return true;
    }
    return false;
}

// Nearly always there is no link on the way, and the system says so in one step.
FileDescriptor openWithoutLinks(const fs::path &path, int flags)
{
    open_how how{};
    how.flags = uint64_t(flags);
    how.resolve = RESOLVE_NO_SYMLINKS;
    return FileDescriptor(int(syscall(SYS_openat2, AT_FDCWD, path.c_str(), &how, sizeof how)));
}

// Not through a link, but to it. Only what is asked for as a folder does the system mount when it is wanted.
FileDescriptor openEntry(int folder, const char *name)
{
    constexpr int flags = O_PATH | O_NOFOLLOW | O_CLOEXEC;
    const int entry = openat(folder, name, flags | O_DIRECTORY);
    return FileDescriptor(entry < 0 && errno == ENOTDIR ? openat(folder, name, flags) : entry);
}

// Goes from folder to folder with each of them open, so that nobody can exchange one behind its back.
class Walk {
public:
    FileDescriptor placeAt(int start, const fs::path &path, bool followsLast = true)
    {
        FileDescriptor place(openat(start, path.is_absolute() ? "/" : ".", O_PATH | O_CLOEXEC));
        const fs::path names = path.relative_path();
        for (auto name = names.begin(); place.isOpen() && name != names.end(); ++name) {
            if (name->empty()) // behind a closing slash
                continue;
            FileDescriptor next = openEntry(place, name->c_str());
            struct stat status;
            if (!next.isOpen() || fstat(next, &status))
                return FileDescriptor();
            const bool isFollowed = followsLast || std::next(name) != names.end();
            place = S_ISLNK(status.st_mode) && isFollowed ? targetOf(next, status, place, *name)
                                                          : std::move(next);
        }
        return place;
    }

private:
    FileDescriptor targetOf(int link, const struct stat &status, int folder, const fs::path &name)
    {
        constexpr int mostLinks = 40; // as many as the system follows
        if (++m_numberOfLinks > mostLinks)
            return refuse(ELOOP);
        FileDescriptor target = followed(link, folder, name);
        struct stat there;
        if (!target.isOpen() || fstat(target, &there))
            return FileDescriptor();
        const bool leavesDisk = status.st_dev != there.st_dev;
        const bool isTheirs = isOwn(status) || status.st_uid == there.st_uid || isOnTheWayHome(status);
        if (!isTheirs || (leavesDisk && isOnDiskOfOthers(folder)))
            return refuse(ELOOP);
        return target;
    }

    FileDescriptor followed(int link, int folder, const fs::path &name)
    {
        // The system's links to open files say only for people where they lead.
        struct statfs system;
        if (fstatfs(link, &system) == 0 && system.f_type == PROC_SUPER_MAGIC)
            return FileDescriptor(openat(folder, name.c_str(), O_PATH | O_CLOEXEC));
        char text[PATH_MAX];
        const ssize_t length = readlinkat(link, "", text, sizeof text);
        return length < 0 ? FileDescriptor() : placeAt(folder, std::string(text, size_t(length)));
    }

    int m_numberOfLinks = 0;
};

} // namespace

FileDescriptor trustedLinks::open(const fs::path &path, int flags)
{
    FileDescriptor direct = openWithoutLinks(path, flags | O_CLOEXEC);
    const bool mayBeUnknown = errno == ENOSYS || errno == EPERM; // some containers let nobody ask so
    if (direct.isOpen() || (errno != ELOOP && !mayBeUnknown))
        return direct;
    FileDescriptor place = Walk().placeAt(AT_FDCWD, path, !(flags & O_NOFOLLOW));
    if (!place.isOpen() || (flags & O_PATH))
        return place;
    return FileDescriptor(::open(pathOfOpenFile(place).c_str(), (flags & ~O_NOFOLLOW) | O_CLOEXEC));
}

fs::path trustedLinks::resolved(const fs::path &path)
{
    if (openWithoutLinks(path, O_PATH | O_CLOEXEC).isOpen())
        return path;
    const FileDescriptor place = open(path, O_PATH);
    if (!place.isOpen())
        throwFileError("Can't follow", path);
    return fs::read_symlink(pathOfOpenFile(place));
}

bool trustedLinks::isOfOthers(const fs::path &item)
{
    struct stat status;
    return lstat(item.c_str(), &status) || !isOwn(status) || isOnDiskOfOthers(item);
}

bool trustedLinks::gainsTrust(const fs::path &link, const fs::path &copy)
{
    return isOfOthers(link) && !isOnDiskOfOthers(copy);
}

void trustedLinks::setDisksOfOthers(std::vector<fs::path> disks)
{
    std::lock_guard lock(DisksOfOthers::shared().mutex);
    DisksOfOthers::shared().paths = std::move(disks);
}
