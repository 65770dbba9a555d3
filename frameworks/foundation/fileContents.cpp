#include "fileContents.h"

#include <fcntl.h>

#include "FileDescriptor.h"
#include "fileError.h"

std::optional<QByteArray> fileContents(const std::filesystem::path &file)
{
    const FileDescriptor descriptor(open(file.c_str(), O_RDONLY | O_CLOEXEC));
    if (!descriptor.isOpen() && (errno == ENOENT || errno == ENAMETOOLONG))
        return std::nullopt;
    if (!descriptor.isOpen())
        throwFileError("Can't open", file);

    QByteArray bytes;
    char block[16384];
    while (const ssize_t count = read(descriptor, block, sizeof block)) {
        if (count < 0)
            throwFileError("Can't read", file);
        bytes.append(block, count);
    }
    return bytes;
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
