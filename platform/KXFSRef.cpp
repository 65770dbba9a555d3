/*
 * Keeps references to files valid while the files are renamed or replaced. A registry knows
 * entries by path and files by identity, and one mutex guards both. fsRefForPath() compares what
 * is on the disk with the registry, and from that detects moves and new versions made elsewhere.
 * News about them is queued for the main thread.
 */
#include "KXFSRef.h"

#include <fcntl.h>
#include <mutex>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include "WeakMap.h"
#include "onMainThread.h"

namespace fs = std::filesystem;

struct KXFSRef::File {
    FileIdentity identity;
    // Weak, because the entry owns its file; two strong pointers would keep both forever.
    std::weak_ptr<Entry> entry; // the last one that was made for it
};

// One name of a file.
struct KXFSRef::Entry {
    const std::shared_ptr<File> file;
    // Changes when the file or a folder above it moves, so it is read and written under the
    // registry's mutex.
    std::string path;
};

struct KXFSRef::Registry {
    std::mutex mutex; // for all entries and files as well
    WeakMap<std::string, Entry> entries;
    WeakMap<FileIdentity, File> files;

    static Registry &shared()
    {
        static Registry registry;
        return registry;
    }

    // Called with the mutex held, like makeEntry() and update().
    std::shared_ptr<File> fileWith(const FileIdentity &identity)
    {
        // Without a birth time, an inode's number may have belonged to another file before.
        if (auto known = identity.birthTime ? files.find(identity) : nullptr)
            return known;
        const auto file = std::make_shared<File>(File{identity, {}});
        files.insert(identity, file);
        return file;
    }

    std::shared_ptr<Entry> makeEntry(const std::string &path, const FileIdentity &identity)
    {
        const auto entry = std::make_shared<Entry>(Entry{fileWith(identity), path});
        entry->file->entry = entry;
        entries.insert(path, entry);
        return entry;
    }

    // True when the file was another one until now.
    bool update(const std::shared_ptr<File> &file, const FileIdentity &identity)
    {
        if (file->identity == identity)
            return false;
        // Changed in place, so that references made earlier go on with the new version.
        file->identity = identity;
        files.insert(identity, file);
        return true;
    }

    // Where a file was seen that is now said to stand at another path.
    std::optional<std::string> pathElsewhere(const FileIdentity &identity, const std::string &path)
    {
        // Takes the lock itself, so the caller must not hold it: the mutex isn't recursive.
        std::lock_guard lock(mutex);
        if (!identity.birthTime || entries.find(path))
            return std::nullopt;
        const auto file = files.find(identity);
        const auto entry = file ? file->entry.lock() : nullptr;
        return entry ? std::optional(entry->path) : std::nullopt;
    }

    // The entries of a file or folder and of everything in it.
    std::vector<std::shared_ptr<Entry>> take(const std::string &path)
    {
        auto taken = entries.take(path, [&](const std::string &other) { return other == path; });
        // The slash keeps neighbours out: "/a" takes "/a/x", but not "/ab/x".
        const std::string folder = path + '/';
        auto inside =
            entries.take(folder, [&](const std::string &other) { return other.starts_with(folder); });
        taken.insert(taken.end(), inside.begin(), inside.end());
        return taken;
    }
};

namespace {

// One text for each place, without "..", "." and a closing slash.
std::string textOf(const fs::path &path)
{
    // Works on the text alone, so it also serves for paths where nothing stands any more, and
    // links stay as they are. "/a/b/../c/" becomes "/a/c"; the root keeps its slash.
    std::string text = fs::absolute(path).lexically_normal();
    if (text.size() > 1 && text.ends_with('/'))
        text.pop_back();
    return text;
}

void tellReplaced(const KXFSRef &ref)
{
    onMainThread([ref] { Q_EMIT FileReferenceNews::shared().replaced(ref); });
}

} // namespace

std::optional<FileIdentity> FileIdentity::of(const fs::path &path)
{
    struct statx status;
    // A link is identified itself, not what it leads to.
    if (statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_INO | STATX_BTIME, &status))
        return std::nullopt;
    // The call can succeed without a birth time, and the mask tells. 0 then stands for an unknown
    // one.
    const bool hasBirthTime = status.stx_mask & STATX_BTIME;
    return FileIdentity{makedev(status.stx_dev_major, status.stx_dev_minor), status.stx_ino,
        hasBirthTime ? status.stx_btime.tv_sec * 1'000'000'000 + status.stx_btime.tv_nsec : 0};
}

KXFSRef KXFSRef::fsRefForPath(const fs::path &path)
{
    const auto identity = FileIdentity::of(path);
    if (!identity || path.empty())
        return {};
    const std::string text = textOf(path);
    Registry &registry = Registry::shared();

    const auto before = registry.pathElsewhere(*identity, text);
    // If the old path still has this identity, the file has merely got a second name, a hard link.
    // Otherwise it was renamed, and its entry goes along before the lookup below, which then finds
    // it under the new path.
    if (before && FileIdentity::of(*before) != identity)
        moved(*before, text);

    std::unique_lock lock(registry.mutex);
    auto entry = registry.entries.find(text);
    if (!entry)
        return KXFSRef(registry.makeEntry(text, *identity));
    const KXFSRef ref(entry);
    const bool isNewVersion = registry.update(entry->file, *identity);
    // Ends the lock before the news is queued; the reference keeps the entry until then.
    lock.unlock();
    if (isNewVersion)
        tellReplaced(ref);
    return ref;
}

const KXFSRef::File *KXFSRef::file() const
{
    return m_entry ? m_entry->file.get() : nullptr;
}

fs::path KXFSRef::path() const
{
    if (!m_entry)
        return {};
    // Another thread may be rewriting the path in moved(), so the copy is made under the lock.
    std::lock_guard lock(Registry::shared().mutex);
    return m_entry->path;
}

QString KXFSRef::name() const
{
    return QString::fromStdString(path().filename());
}

FileIdentity KXFSRef::identity() const
{
    if (!m_entry)
        return {};
    std::lock_guard lock(Registry::shared().mutex);
    return m_entry->file->identity;
}

bool KXFSRef::isValid() const
{
    // Looks at the disk anew, and so may itself record a move or a new version and queue the news.
    return m_entry && fsRefForPath(path()) == *this;
}

bool KXFSRef::isDirectory() const
{
    std::error_code error;
    // Follows links, unlike the identity. Where the disk gives no answer, this is false instead of
    // an exception.
    return m_entry && fs::is_directory(path(), error);
}

void KXFSRef::moved(const fs::path &from, const fs::path &to)
{
    const std::string oldPath = textOf(from);
    const std::string newPath = textOf(to);
    if (oldPath == newPath)
        return;
    {
        Registry &registry = Registry::shared();
        std::lock_guard lock(registry.mutex);
        for (const auto &entry : registry.take(oldPath)) {
            // For a move from "/a" to "/b/c", the first two letters of "/a/x.jpg" are exchanged,
            // which gives "/b/c/x.jpg".
            entry->path.replace(0, oldPath.size(), newPath);
            // Where a file was known, this is its new version.
            if (!registry.entries.find(entry->path))
                registry.entries.insert(entry->path, entry);
        }
    }
    replaced(newPath);
    // Captures copies, as this call has returned by the time the news goes out.
    onMainThread([=] { Q_EMIT FileReferenceNews::shared().moved(oldPath, newPath); });
}

void KXFSRef::removed(const fs::path &path)
{
    Registry &registry = Registry::shared();
    std::lock_guard lock(registry.mutex);
    // References still held keep their entry and its path, but a file that appears there later
    // gets a new entry.
    registry.take(textOf(path));
}

FileReferenceNews &FileReferenceNews::shared()
{
    static FileReferenceNews news;
    return news;
}
