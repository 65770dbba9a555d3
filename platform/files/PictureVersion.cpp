#include "PictureVersion.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "Sidecars.h"

std::optional<PictureVersion::File> PictureVersion::File::of(const std::filesystem::path &path)
{
    struct statx status;
    if (path.empty() || statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status))
        return std::nullopt;
    return File{{int64_t(status.stx_size), status.stx_mtime.tv_sec, status.stx_mtime.tv_nsec},
        FileIdentity::of(status), status.stx_ctime.tv_sec * 1'000'000'000 + status.stx_ctime.tv_nsec};
}

size_t PictureVersion::number() const
{
    size_t number = 1;
    for (const auto &file : {picture, sidecar}) {
        const FileVersion content = file ? file->content : FileVersion();
        number = qHashMulti(
            number, qint64(content.size), qint64(content.seconds), qint64(content.nanoseconds));
    }
    return number;
}

PictureVersion PictureVersion::of(const std::filesystem::path &picture)
{
    const auto file = File::of(picture);
    return {file, file ? File::of(KXImageIO::findSidecar(picture)) : std::nullopt};
}
