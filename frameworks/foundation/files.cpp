#include "files.h"

#include <algorithm>
#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>

#include <QString>

#include "AppleDouble.h"
#include "ItemCopy.h"
#include "fileContents.h"
#include "fileError.h"
#include "freeNames.h"

namespace fs = std::filesystem;
using files::Existing;
using files::Options;

namespace {

bool isFolder(const fs::path &path)
{
    return fs::is_directory(fs::symlink_status(path));
}

bool isSame(const fs::path &a, const fs::path &b)
{
    struct stat first;
    struct stat second;
    return !lstat(a.c_str(), &first) && !lstat(b.c_str(), &second) && first.st_dev == second.st_dev
        && first.st_ino == second.st_ino;
}

void exchange(const fs::path &a, const fs::path &b)
{
    if (!renameat2(AT_FDCWD, a.c_str(), AT_FDCWD, b.c_str(), RENAME_EXCHANGE))
        return;
    if (errno != EINVAL && errno != ENOSYS)
        throwFileError("Can't replace", b);
    const fs::path aside = hiddenSibling(b);
    fs::rename(b, aside);
    try {
        fs::rename(a, b);
    } catch (...) {
        fs::rename(aside, b);
        throw;
    }
    fs::rename(aside, a);
}

// Renames within a device, with what stands beside the item. Nobody else's attributes may wait at the new
// name.
void place(const fs::path &from, const fs::path &to, Existing existing)
{
    if (existing == Existing::Keep || !isTaken(to)) {
        renameToFree(from, to);
    } else if (isFolder(from) || isFolder(to)) {
        exchange(from, to);
        fs::remove_all(from);
    } else {
        fs::rename(from, to);
    }
    const fs::path beside = AppleDouble::pathFor(from);
    if (isTaken(beside))
        fs::rename(beside, AppleDouble::pathFor(to));
    else
        fs::remove(AppleDouble::pathFor(to));
}

void copyOne(const fs::path &from, const fs::path &to, const Options &options)
{
    ItemCopy copy(to, options);
    copy.make(from);
    if (isTaken(to))
        copy.flush();
    place(copy.path(), to, options.existing);
}

void moveOne(const fs::path &from, const fs::path &to, const Options &options)
{
    try {
        return place(from, to, options.existing);
    } catch (const fs::filesystem_error &error) {
        if (error.code() != std::errc::cross_device_link)
            throw;
    }
    ItemCopy copy(to, options);
    copy.makeSure(from);
    place(copy.path(), to, options.existing);
    copy.removeOriginals();
}

fs::path sidecarOf(const fs::path &picture)
{
    return fs::path(picture).replace_extension(".xmp");
}

// "a.jpg" and "a.cr2" have one "a.xmp" together.
bool isShared(const fs::path &sidecar, const fs::path &picture)
{
    const fs::directory_iterator entries(sidecar.parent_path());
    return std::any_of(begin(entries), end(entries), [&](const fs::path &other) {
        return other.stem() == sidecar.stem() && other != sidecar && other.filename() != picture.filename();
    });
}

using Transfer = void (*)(const fs::path &, const fs::path &, const Options &);

void transferSidecar(const fs::path &from, const fs::path &to, Existing existing, Transfer transfer)
{
    const fs::path source = sidecarOf(from);
    const fs::path target = sidecarOf(to);
    if (source == from || source == target || isFolder(to))
        return;
    const bool mayReplace = existing == Existing::Replace && !isShared(target, to);
    if (!isTaken(source)) {
        if (mayReplace)
            fs::remove(target);
        return;
    }
    if (isShared(source, from))
        transfer = copyOne;
    if (mayReplace || !isTaken(target))
        transfer(source, target, {existing, {}, {}});
    else if (transfer == moveOne && fileContents(source) == fileContents(target))
        fs::remove(source);
}

void transferItem(const fs::path &from, const fs::path &to, const Options &options, Transfer transfer)
{
    if (options.existing == Existing::Keep && isTaken(to))
        throw fs::filesystem_error("The name is taken", to, make_error_code(std::errc::file_exists));
    if (isSame(from, to))
        return;
    // A folder can't go into itself, and replacing the folder that an item comes from would take the item
    // along.
    if ((isFolder(from) || isFolder(to)) && files::areNested(from, to))
        throw fs::filesystem_error(
            "One holds the other", from, to, make_error_code(std::errc::invalid_argument));
    // A sidecar without a picture is not there to be replaced.
    const Existing sidecar = isTaken(to) ? options.existing : Existing::Keep;
    transfer(from, to, options);
    transferSidecar(from, to, sidecar, transfer);
}

// Where letter case doesn't count, a file stands in the way of its own new name.
bool isOtherSpelling(const fs::path &from, const fs::path &to)
{
    const auto folded = [](const fs::path &path) {
        return QString::fromStdString(path.filename()).toCaseFolded();
    };
    return from != to && from.parent_path() == to.parent_path() && folded(from) == folded(to)
        && isSame(from, to);
}

void respell(const fs::path &from, const fs::path &to)
{
    fs::rename(from, to);
    const auto old = files::companions(from);
    const auto now = files::companions(to);
    for (size_t i = 0; i < old.size(); ++i) {
        if (isTaken(old[i]))
            fs::rename(old[i], now[i]);
    }
}

// With a folder before the name and no slash after it.
fs::path complete(const fs::path &path)
{
    const fs::path absolute = fs::absolute(path);
    return absolute.has_filename() ? absolute : absolute.parent_path();
}

} // namespace

void files::copy(const fs::path &from, const fs::path &to, const Options &options)
{
    transferItem(complete(from), complete(to), options, copyOne);
}

void files::move(const fs::path &from, const fs::path &to, const Options &options)
{
    const fs::path old = complete(from);
    const fs::path now = complete(to);
    if (isOtherSpelling(old, now))
        respell(old, now);
    else
        transferItem(old, now, options, moveOne);
}

void files::remove(const fs::path &path)
{
    const fs::path item = complete(path);
    const fs::path sidecar = sidecarOf(item);
    const bool hasSidecar =
        !isFolder(item) && sidecar != item && isTaken(sidecar) && !isShared(sidecar, item);
    if (!fs::remove(item))
        throw fs::filesystem_error(
            "Can't delete", item, make_error_code(std::errc::no_such_file_or_directory));
    fs::remove(AppleDouble::pathFor(item));
    if (hasSidecar)
        fs::remove(sidecar);
}

std::array<fs::path, 2> files::companions(const fs::path &file)
{
    return {AppleDouble::pathFor(file), sidecarOf(file)};
}

bool files::areNested(const fs::path &a, const fs::path &b)
{
    const fs::path first = fs::canonical(a.parent_path()) / a.filename();
    const fs::path second = fs::canonical(b.parent_path()) / b.filename();
    const auto [endOfFirst, endOfSecond] =
        std::mismatch(first.begin(), first.end(), second.begin(), second.end());
    return endOfFirst == first.end() || endOfSecond == second.end();
}
