#include "freeNames.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <fcntl.h>
#include <random>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>

#include "fileError.h"

namespace fs = std::filesystem;

namespace {

constexpr const char *hiddenPrefix = ".vosk-";

} // namespace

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
    struct stat status;
    if (!lstat(path.c_str(), &status))
        return true;
    if (errno != ENOENT && errno != ENOTDIR && errno != ENAMETOOLONG)
        throwFileError("Can't read", path);
    return false;
}

bool isKnownToBeTaken(const fs::path &path)
{
    std::error_code unknown;
    return fs::exists(fs::symlink_status(path, unknown));
}

fs::path hiddenSibling(const fs::path &file)
{
    std::random_device random;
    return file.parent_path() / (hiddenPrefix + std::to_string(uint64_t(random()) << 32 | random()));
}

bool isHiddenSibling(const fs::path &path)
{
    return path.filename().native().starts_with(hiddenPrefix);
}

std::string shortened(const std::string &name, size_t size)
{
    while (size > 0 && size < name.size() && (name[size] & 0xC0) == 0x80)
        --size;
    return name.substr(0, size);
}

fs::path numberedPath(const fs::path &path, int number)
{
    const std::string end = ' ' + std::to_string(number) + path.extension().string();
    const size_t room = NAME_MAX - std::min<size_t>(end.size(), NAME_MAX);
    return path.parent_path() / (shortened(path.stem(), room) + end);
}

fs::path checkForAvailablePath(const fs::path &path, const std::function<bool(const fs::path &)> &isUsed)
{
    fs::path free = path;
    for (int number = 1; isUsed(free); ++number) {
        if (number > 99)
            return {};
        free = numberedPath(path, number);
    }
    return free;
}
