/*
 * Wraps the system calls for extended attributes, adding "user." to names on the way in and taking
 * it off on the way out. Both reading functions go through sized(), which finds a large enough
 * buffer and tells an absent attribute from a real failure.
 */
#include "SystemAttributes.h"

#include <sys/xattr.h>

#include <QList>

#include "fileError.h"

namespace fs = std::filesystem;

namespace {

const QByteArray prefix = "user.";

bool isAbsent(int error)
{
    return error == ENODATA || error == ENOTSUP;
}

// One question does for nearly all. For the others there is one for the size, and more when they grow.
std::optional<QByteArray> sized(const fs::path &file, auto ask)
{
    char small[2048];
    ssize_t size = ask(small, sizeof small);
    if (size >= 0)
        return QByteArray(small, size);
    // ERANGE means that the buffer was too small. If the value grows between the two questions,
    // the second fails the same way and the size is asked anew.
    while (errno == ERANGE && (size = ask(nullptr, 0)) >= 0) {
        QByteArray bytes(size, Qt::Uninitialized);
        // A size of 0 would ask for the length again instead of the bytes.
        size = size ? ask(bytes.data(), size) : 0;
        if (size >= 0)
            return bytes.first(size);
    }
    if (!isAbsent(errno))
        throwFileError("Can't read the attributes", file);
    return std::nullopt;
}

} // namespace

bool SystemAttributes::areKept(const fs::path &file)
{
    // The attribute needn't exist: ENODATA also shows that the file system knows attributes.
    return getxattr(file.c_str(), prefix + "any", nullptr, 0) >= 0 || errno != ENOTSUP;
}

std::optional<QByteArray> SystemAttributes::read(const fs::path &file, const QByteArray &name)
{
    return sized(
        file, [&](char *bytes, size_t size) { return getxattr(file.c_str(), prefix + name, bytes, size); });
}

std::map<QByteArray, QByteArray> SystemAttributes::readAll(const fs::path &file)
{
    const auto names =
        sized(file, [&](char *bytes, size_t size) { return listxattr(file.c_str(), bytes, size); });
    std::map<QByteArray, QByteArray> result;
    // Each name ends with a zero byte, so the last part is empty and fails the prefix test.
    for (const QByteArray &name : names.value_or(QByteArray()).split('\0')) {
        if (!name.startsWith(prefix))
            continue;
        const QByteArray ownName = name.mid(prefix.size());
        // One removed since the listing is left out.
        if (auto value = read(file, ownName))
            result.emplace(ownName, *std::move(value));
    }
    return result;
}

void SystemAttributes::write(const fs::path &file, const QByteArray &name, const QByteArray &value)
{
    if (setxattr(file.c_str(), prefix + name, value.data(), value.size(), 0))
        throwFileError("Can't write the attributes", file);
}

void SystemAttributes::remove(const fs::path &file, const QByteArray &name)
{
    if (removexattr(file.c_str(), prefix + name) && !isAbsent(errno))
        throwFileError("Can't remove the attributes", file);
}
