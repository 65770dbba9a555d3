#pragma once

#include <filesystem>
#include <string>

#include <fcntl.h>
#include <sys/stat.h>

#include "FileDescriptor.h"

// For whoever has a file open in a folder where others may put something else in its place.

// Leads to the open file itself, whatever has its name by now.
inline std::filesystem::path pathOfOpenFile(int file)
{
    return "/proc/self/fd/" + std::to_string(file);
}

// A folder that is kept open while something in it is looked at and then removed or replaced. Others may put
// a link in the folder's place between the two, and its own path would lead elsewhere.
class OpenFolder {
public:
    // Where there is none, nothing is found in it.
    explicit OpenFolder(const std::filesystem::path &folder)
        : m_folder(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC))
    {
    }

    // Leads to what has the name in that folder.
    std::filesystem::path operator/(const std::filesystem::path &name) const
    {
        return pathOfOpenFile(m_folder) / name;
    }

private:
    const FileDescriptor m_folder;
};

// Whether the path is its name; a link to it is none.
inline bool isNameOf(const std::filesystem::path &path, int file)
{
    struct stat opened;
    struct stat named;
    return !fstat(file, &opened) && !lstat(path.c_str(), &named) && opened.st_dev == named.st_dev
        && opened.st_ino == named.st_ino;
}

[[noreturn]] inline void refuseStranger(const std::filesystem::path &path)
{
    throw std::filesystem::filesystem_error(
        "Another file took the name", path, make_error_code(std::errc::operation_not_permitted));
}

// For whoever is about to rename what he has written.
inline void checkIsNameOf(const std::filesystem::path &path, int file)
{
    if (!isNameOf(path, file))
        refuseStranger(path);
}
