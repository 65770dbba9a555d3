#include "freeNames.h"

#include <cstdio>
#include <fcntl.h>
#include <random>
#include <stdexcept>
#include <unistd.h>

#include "fileError.h"

namespace fs = std::filesystem;

void renameToFree(const fs::path &from, const fs::path &to)
{
    if (!renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE))
        return;
    // Several file systems refuse the flag, and some of those know no links either.
    if (errno == EINVAL || errno == ENOSYS) {
        if (!link(from.c_str(), to.c_str())) {
            if (unlink(from.c_str()))
                throwFileError("Can't rename", from);
            return;
        }
        if (errno != EEXIST && !isTaken(to)) {
            fs::rename(from, to);
            return;
        }
        errno = EEXIST;
    }
    throw fs::filesystem_error("Can't rename", from, to, std::error_code(errno, std::generic_category()));
}

bool isTaken(const fs::path &path)
{
    return fs::exists(fs::symlink_status(path));
}

fs::path hiddenSibling(const fs::path &file)
{
    std::random_device random;
    for (;;) {
        const fs::path path = file.parent_path() / (".vosk-" + std::to_string(random()));
        if (!isTaken(path))
            return path;
    }
}

fs::path checkForAvailablePath(const fs::path &path)
{
    fs::path free = path;
    for (int number = 1; isTaken(free); ++number) {
        if (number > 99)
            return {};
        free = path.parent_path() / (path.stem().string() + ' ' + std::to_string(number));
        free += path.extension();
    }
    return free;
}

fs::path tempFilenameFromHashesTemplate(const fs::path &pattern)
{
    const std::string marker = "######";
    const std::string name = pattern.filename();
    const size_t at = name.find(marker);
    if (at == std::string::npos)
        throw std::invalid_argument("No ###### in " + name);
    for (int number = 1;; ++number) {
        fs::path path =
            pattern.parent_path() / std::string(name).replace(at, marker.size(), std::to_string(number));
        if (!isTaken(path))
            return path;
    }
}
