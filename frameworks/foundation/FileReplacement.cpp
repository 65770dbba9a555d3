#include "FileReplacement.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "SystemAttributes.h"
#include "fileContents.h"
#include "fileError.h"

namespace fs = std::filesystem;

FileReplacement::FileReplacement(const fs::path &file)
    : m_file(fs::is_symlink(file) ? fs::weakly_canonical(file) : file)
    , m_version(m_file)
    , m_descriptor(open(path().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666))
{
    if (!m_descriptor.isOpen())
        throwFileError("Can't write", m_file);
}

void FileReplacement::write(const QByteArray &bytes)
{
    writeBytes(m_descriptor, bytes.data(), bytes.size(), m_file);
}

void FileReplacement::replace(const QByteArrayList &dropped)
{
    inherit(dropped);
    flush();
    if (rename(path().c_str(), m_file.c_str()))
        throwFileError("Can't replace", m_file);
}

void FileReplacement::inherit(const QByteArrayList &dropped)
{
    struct stat old;
    if (stat(m_file.c_str(), &old))
        return;
    // First, since a file that nobody may write takes no attributes.
    for (const auto &[name, value] : SystemAttributes::readAll(m_file)) {
        if (!dropped.contains(name) && !SystemAttributes::read(path(), name))
            SystemAttributes::write(path(), name, value);
    }
    // Only the administrator can keep another owner, and some file systems know no permissions.
    (void)!chown(path().c_str(), old.st_uid, old.st_gid);
    (void)!chmod(path().c_str(), old.st_mode & 07777);
}

void FileReplacement::flush()
{
    // Who wrote by path may have put another file there.
    m_descriptor = FileDescriptor(open(path().c_str(), O_RDONLY | O_CLOEXEC));
    if (fsync(m_descriptor))
        throwFileError("Can't write", m_file);
}
