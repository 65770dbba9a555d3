#include "setFileTimes.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "freeNames.h"

void setFileTimes(const std::filesystem::path &file, const timespec &read, const timespec &written)
{
    // A server notes the time at which it hears that a file is closed, and our desktop's file system tells
    // it late. By its answer to anything else, it has.
    isKnownToBeTaken(hiddenSibling(file));
    const timespec times[] = {read, written};
    utimensat(AT_FDCWD, file.c_str(), times, AT_SYMLINK_NOFOLLOW);
}
