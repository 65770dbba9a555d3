#include "FileMark.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "KXFSRef.h"
#include "fileError.h"

std::optional<FileMark> FileMark::read(const std::filesystem::path &path)
{
    struct statx status;
    if (statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BASIC_STATS | STATX_BTIME, &status))
        return std::nullopt;
    const FileIdentity identity = FileIdentity::of(status);
    return FileMark{identity.inode, identity.birthTime, status.stx_size,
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
    if (!found || found->birthTime != birthTime)
        return false;
    return (birthTime && found->inode == inode)
        || (found->size == size && found->modificationTime == modificationTime);
}
