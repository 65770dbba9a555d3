#include "fileContents.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "FileDescriptor.h"
#include "fileError.h"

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

std::optional<QByteArray> fileContents(const std::filesystem::path &file)
{
    const FileDescriptor descriptor(open(file.c_str(), O_RDONLY | O_CLOEXEC));
    if (!descriptor.isOpen() && (errno == ENOENT || errno == ENAMETOOLONG))
        return std::nullopt;
    if (!descriptor.isOpen())
        throwFileError("Can't open", file);
    return bytesUpTo(SIZE_MAX, descriptor, file);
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
    const FileDescriptor descriptor(open(file.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (!descriptor.isOpen()) {
        if (errno == ENOENT || errno == ENAMETOOLONG || errno == ELOOP || errno == ENXIO)
            return std::nullopt;
        throwFileError("Can't open", file);
    }
    struct stat status;
    if (fstat(descriptor, &status) || !S_ISREG(status.st_mode) || size_t(status.st_size) > largest)
        return std::nullopt;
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
