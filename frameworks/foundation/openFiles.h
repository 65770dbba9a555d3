#pragma once

#include <filesystem>
#include <string>

#include <sys/stat.h>

// For whoever has a file open in a folder where others may put something else in its place.

// Leads to the open file itself, whatever has its name by now.
inline std::filesystem::path pathOfOpenFile(int file)
{
    return "/proc/self/fd/" + std::to_string(file);
}

// Whether the path is its name; a link to it is none.
inline bool isNameOf(const std::filesystem::path &path, int file)
{
    struct stat opened;
    struct stat named;
    return !fstat(file, &opened) && !lstat(path.c_str(), &named) && opened.st_dev == named.st_dev
        && opened.st_ino == named.st_ino;
}

// For whoever is about to rename what he has written.
inline void checkIsNameOf(const std::filesystem::path &path, int file)
{
    if (!isNameOf(path, file))
        throw std::filesystem::filesystem_error(
            "Another file took the name", path, make_error_code(std::errc::operation_not_permitted));
}
