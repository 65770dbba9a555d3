#include "IVSpecialDirectory.h"

#include "IVDirectoryRoot.h"
#include "isInside.h"

namespace fs = std::filesystem;

IVSpecialDirectory::IVSpecialDirectory(IVDirectoryRoot &root, fs::path path, QString name)
    : IVDirectory(root, {})
    , m_path(std::move(path))
    , m_name(std::move(name))
{
}

void IVSpecialDirectory::setPaths(const std::vector<fs::path> &paths)
{
    std::map<fs::path, Entry> before;
    for (auto &[path, entry] : std::exchange(m_entries, {})) {
        entry.question.request_stop();
        before[path] = entry;
        if (entry.directory)
            before[entry.directory->path()] = entry; // it may have a new name
    }
    m_paths = paths;
    for (const fs::path &path : paths) {
        if (m_entries.emplace(path, before[path]).second)
            lookAt(path);
    }
    listEntries();
}

std::optional<std::shared_ptr<IVDirectory>> IVSpecialDirectory::innermost(const fs::path &path) const
{
    // A folder is sorted before those in it.
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry) {
        if (!entry->second.isMissing && isInside(path, entry->first))
            return entry->second.directory;
    }
    return std::nullopt;
}

void IVSpecialDirectory::lookAt(const fs::path &path)
{
    const auto changed = [self = QPointer(this), path](const QuarvQueue::Names &names) {
        if (self && self->m_entries.contains(path) && (names.empty() || names.contains(path.filename())))
            self->lookAt(path);
    };
    const auto find = [path, changed, &watcher = *m_root.m_watcher] {
        const auto watch = watcher.addPath(path.parent_path(), changed); // first, so that no change is missed
        std::error_code error;
        return std::pair(watch, fs::is_directory(path, error) ? KXFSRef::fsRefForPath(path) : KXFSRef());
    };
    std::stop_source &question = m_entries.at(path).question;
    question.request_stop();
    question = m_root.ask(path, this, find, [this, path](const auto &found) {
        const auto &[watch, folder] = found;
        const auto directory = folder ? m_root.directoryOf(folder) : nullptr;
        m_entries[path] = {.directory = directory, .isMissing = !directory, .watch = watch};
        if (directory)
            directory->refreshColorTags();
        listEntries();
    });
}

// Told even when the list is the same: somebody may wait to learn that a folder is missing.
void IVSpecialDirectory::listEntries()
{
    m_directories.clear();
    for (const fs::path &path : m_paths) {
        const auto &directory = m_entries.at(path).directory;
        if (directory && !m_directories.contains(directory))
            m_directories.append(directory);
    }
    m_hasDirectoryList = true;
    Q_EMIT directoriesChanged();
}
