#include "KXFSRef.h"

#include <fcntl.h>
#include <mutex>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include "FilesByPath.h"
#include "WeakMap.h"
#include "onMainThread.h"

namespace fs = std::filesystem;

struct KXFSRef::File {
    std::string path;
    FileIdentity identity;
};

struct KXFSRef::Registry {
    std::mutex mutex; // for the files as well
    FilesByPath<File> byPath;
    WeakMap<FileIdentity, File> byIdentity;

    static Registry &shared()
    {
        // It never ends: a dead disk may answer a worker while the process does.
        static Registry &registry = *new Registry;
        return registry;
    }

    std::shared_ptr<File> add(const std::string &path, const FileIdentity &identity)
    {
        const auto file = std::make_shared<File>(File{path, identity});
        byPath.insert(path, file);
        byIdentity.insert(identity, file);
        return file;
    }

    // True when the file was another one until now.
    bool update(const std::shared_ptr<File> &file, const FileIdentity &identity)
    {
        if (file->identity == identity)
            return false;
        file->identity = identity;
        byIdentity.insert(identity, file);
        return true;
    }

    // Where a file was seen that is now found at a path where none was known.
    std::optional<std::string> pathBefore(const FileIdentity &identity)
    {
        // Without a birth time, an inode's number may have belonged to another file before.
        const auto file = identity.birthTime ? byIdentity.find(identity) : nullptr;
        if (!file || file->identity != identity)
            return std::nullopt;
        if (!byPath.find(file->path))
            byPath.insert(file->path, file); // somebody took it for deleted
        return file->path;
    }
};

namespace {

// One text for each place, without "..", "." and a closing slash.
std::string textOf(const fs::path &path)
{
    std::string text = fs::absolute(path).lexically_normal();
    if (text.size() > 1 && text.ends_with('/'))
        text.pop_back();
    return text;
}

std::optional<FileIdentity> identityOf(const fs::path &path, int flags)
{
    struct statx status;
    if (statx(AT_FDCWD, path.c_str(), flags, STATX_INO | STATX_BTIME, &status))
        return std::nullopt;
    return FileIdentity::of(status);
}

} // namespace

std::optional<FileIdentity> FileIdentity::of(const fs::path &path)
{
    return identityOf(path, AT_SYMLINK_NOFOLLOW);
}

std::optional<FileIdentity> FileIdentity::ofTarget(const fs::path &path)
{
    return identityOf(path, 0);
}

FileIdentity FileIdentity::of(const struct statx &status)
{
    const bool hasBirthTime = status.stx_mask & STATX_BTIME;
    return {makedev(status.stx_dev_major, status.stx_dev_minor), status.stx_ino,
        hasBirthTime ? status.stx_btime.tv_sec * 1'000'000'000 + status.stx_btime.tv_nsec : 0};
}

KXFSRef KXFSRef::fsRefForPath(const fs::path &path)
{
    const auto identity = FileIdentity::of(path);
    return identity && !path.empty() ? fsRefForFile(textOf(path), *identity) : KXFSRef();
}

KXFSRef KXFSRef::fsRefForFile(const std::string &path, const FileIdentity &identity)
{
    Registry &registry = Registry::shared();
    std::unique_lock lock(registry.mutex);
    auto file = registry.byPath.find(path);
    if (const auto before = file ? std::nullopt : registry.pathBefore(identity)) {
        lock.unlock();
        if (FileIdentity::of(*before) != identity)
            moved(*before, path);
        lock.lock();
        file = registry.byPath.find(path);
    }
    if (!file)
        return KXFSRef(registry.add(path, identity));
    const bool isNewVersion = registry.update(file, identity);
    lock.unlock();
    const KXFSRef ref(file);
    if (isNewVersion)
        onMainThread([ref] { Q_EMIT FileReferenceNews::shared().replaced(ref); });
    return ref;
}

fs::path KXFSRef::path() const
{
    if (!m_file)
        return {};
    std::lock_guard lock(Registry::shared().mutex);
    return m_file->path;
}

QString KXFSRef::name() const
{
    return QString::fromStdString(path().filename());
}

FileIdentity KXFSRef::identity() const
{
    if (!m_file)
        return {};
    std::lock_guard lock(Registry::shared().mutex);
    return m_file->identity;
}

bool KXFSRef::isValid() const
{
    return m_file && fsRefForPath(path()) == *this;
}

bool KXFSRef::isDirectory() const
{
    std::error_code error;
    return m_file && fs::is_directory(path(), error);
}

void KXFSRef::moved(const fs::path &from, const fs::path &to)
{
    const std::string oldPath = textOf(from);
    const std::string newPath = textOf(to);
    if (oldPath == newPath)
        return;
    // Many programs put the old version of a file aside and the new one in its place. Only the case of
    // letters may have changed where both names lead to one file.
    const auto successor = FileIdentity::of(oldPath);
    if (successor && successor != FileIdentity::of(newPath))
        return replaced(oldPath);
    {
        Registry &registry = Registry::shared();
        std::lock_guard lock(registry.mutex);
        for (const auto &file : registry.byPath.take(oldPath)) {
            file->path.replace(0, oldPath.size(), newPath);
            // Where a file was known, this is its new version.
            if (!registry.byPath.find(file->path))
                registry.byPath.insert(file->path, file);
        }
    }
    replaced(newPath);
    onMainThread([=] { Q_EMIT FileReferenceNews::shared().moved(oldPath, newPath); });
}

void KXFSRef::removed(const fs::path &path)
{
    Registry &registry = Registry::shared();
    std::lock_guard lock(registry.mutex);
    registry.byPath.take(textOf(path));
}

FileReferenceNews &FileReferenceNews::shared()
{
    static FileReferenceNews news;
    return news;
}
