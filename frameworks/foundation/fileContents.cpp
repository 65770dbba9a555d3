#include "fileContents.h"

#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>

#include "fileError.h"
#include "openFiles.h"
#include "trustedLinks.h"

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

std::optional<QByteArray> bytesUpTo(size_t largest, int descriptor, const std::filesystem::path &file)
{
    QByteArray bytes;
    char block[16384];
    while (const ssize_t count = read(descriptor, block, sizeof block)) {
        if (count < 0)
            throwFileError("Can't read", file);
        bytes.append(block, count);
        if (size_t(bytes.size()) > largest)
            return std::nullopt;
    }
    return bytes;
}

} // namespace

// Opening a pipe or a device to see what it is may already wait, or do something.
FileDescriptor openRegularFile(const std::filesystem::path &file, int flags)
{
    const FileDescriptor place = trustedLinks::open(file, O_PATH | flags);
    struct stat status;
    if (!place.isOpen() || fstat(place, &status))
        return FileDescriptor();
    if (!S_ISREG(status.st_mode)) {
        errno = ENXIO;
        return FileDescriptor();
    }
    // Another program that has a lease on it, such as a file server, gets a moment to give it up.
    const auto end = steady_clock::now() + 500ms;
    for (;;) {
        FileDescriptor opened(open(pathOfOpenFile(place).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
        if (opened.isOpen() || errno != EWOULDBLOCK || steady_clock::now() > end)
            return opened;
        std::this_thread::sleep_for(1ms);
    }
}

std::optional<QByteArray> fileContents(const std::filesystem::path &file, size_t largest)
{
    const FileDescriptor descriptor = openRegularFile(file);
    if (!descriptor.isOpen() && (errno == ENOENT || errno == ENAMETOOLONG))
        return std::nullopt;
    if (!descriptor.isOpen())
        throwFileError("Can't open", file);
    auto bytes = bytesUpTo(largest, descriptor, file);
    if (!bytes) {
        errno = EFBIG;
        throwFileError("Can't read", file);
    }
    return bytes;
}

bool isRegularFile(const std::filesystem::path &path)
{
    struct stat status;
    return !lstat(path.c_str(), &status) && S_ISREG(status.st_mode);
}

bool isRealFolder(const std::filesystem::path &path)
{
    struct stat status;
    return !lstat(path.c_str(), &status) && S_ISDIR(status.st_mode);
}

std::optional<QByteArray> regularFileContents(const std::filesystem::path &file, size_t largest)
{
    const FileDescriptor descriptor = openRegularFile(file, O_NOFOLLOW);
    if (!descriptor.isOpen()) {
        if (errno == ENOENT || errno == ENAMETOOLONG || errno == ELOOP || errno == ENXIO)
            return std::nullopt;
        throwFileError("Can't open", file);
    }
    return bytesUpTo(largest, descriptor, file);
}

void writeBytes(int descriptor, const char *bytes, size_t size, const std::filesystem::path &file)
{
    while (size > 0) {
        const ssize_t count = write(descriptor, bytes, size);
        if (count < 0)
            throwFileError("Can't write", file);
        bytes += count;
        size -= count;
    }
}
