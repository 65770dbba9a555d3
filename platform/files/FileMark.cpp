#include "FileMark.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QDataStream>

#include "KXFSRef.h"
#include "fileError.h"

static std::optional<FileMark> markAt(const std::filesystem::path &path, int flags)
{
    struct statx status;
    if (statx(AT_FDCWD, path.c_str(), flags, STATX_BASIC_STATS | STATX_BTIME, &status))
        return std::nullopt;
    return FileMark::of(status);
}

std::optional<FileMark> FileMark::read(const std::filesystem::path &path)
{
    return markAt(path, AT_SYMLINK_NOFOLLOW);
}

std::optional<FileMark> FileMark::ofTarget(const std::filesystem::path &path)
{
    return markAt(path, 0);
}

FileMark FileMark::of(const struct statx &status)
{
    const FileIdentity identity = FileIdentity::of(status);
    return {identity.inode, identity.birthTime, status.stx_size,
        status.stx_mtime.tv_sec * 1'000'000 + status.stx_mtime.tv_nsec / 1000};
}

FileMark FileMark::of(const std::filesystem::path &path)
{
    const std::optional<FileMark> mark = read(path);
    if (!mark)
        throwFileError("Can't read", path);
    return *mark;
}

bool FileMark::isAt(const std::filesystem::path &path) const
{
    const std::optional<FileMark> found = read(path);
    return found && isSameFile(*found);
}

bool FileMark::isSameFile(const FileMark &other) const
{
    return other.birthTime == birthTime
        && ((birthTime && other.inode == inode) || hasSameContent(other));
}

QDataStream &operator<<(QDataStream &stream, const FileMark &mark)
{
    return stream << quint64(mark.inode) << qint64(mark.birthTime) << quint64(mark.size)
                  << qint64(mark.modificationTime);
}

QDataStream &operator>>(QDataStream &stream, FileMark &mark)
{
    quint64 inode = 0, size = 0;
    qint64 birthTime = 0, modificationTime = 0;
    stream >> inode >> birthTime >> size >> modificationTime;
    mark = {inode, birthTime, size, modificationTime};
    return stream;
}
