#include "IVFolderHeading.h"

#include "BrowserPrefs.h"
#include "IVDirectoryRoot.h"
#include "isInside.h"

namespace fs = std::filesystem;

void IVFolderHeading::setPaths(const std::vector<fs::path> &paths)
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

std::optional<std::shared_ptr<IVDirectory>> IVFolderHeading::innermost(const fs::path &path) const
{
    // A folder is sorted before those in it.
    for (auto entry = m_entries.rbegin(); entry != m_entries.rend(); ++entry) {
        if (!entry->second.isMissing && isInside(path, entry->first))
            return entry->second.directory;
    }
    return std::nullopt;
}

void IVFolderHeading::lookAt(const fs::path &path)
{
    const auto changed = [self = QPointer(this), path](const QuarvQueue::Names &names, const fs::path &next) {
        if (self && self->m_entries.contains(path) && (names.empty() || names.contains(next)))
            self->lookAt(path);
    };
    const auto find = [path, changed, &watcher = root().watcher()] {
        // From the top down, and before the folder, so that no change is missed.
        Watches watches;
        fs::path above;
        for (const fs::path &next : path) {
            if (!above.empty())
                watches.push_back(watcher.addPath(above, [=](const auto &names) { changed(names, next); }));
            above /= next;
        }
        std::error_code error;
        const fs::file_type type = fs::status(path, error).type();
        const bool isFolder = type == fs::file_type::directory;
        return std::tuple(watches, isFolder ? KXFSRef::fsRefForPath(path) : KXFSRef(),
            isFolder || type == fs::file_type::none);
    };
    std::stop_source &question = m_entries.at(path).question;
    question.request_stop();
    question = root().ask(path, this, find, [this, path](const auto &found) {
        const auto &[watches, folder, mayBeThere] = found;
        const auto directory = folder ? root().directoryOf(folder) : nullptr;
        const std::stop_source question = m_entries[path].question;
        m_entries[path] = {directory, !directory, watches, question};
        // A share fails for a second or two after it was mounted, and while its server is out of reach.
        if (!directory && mayBeThere) {
            QTimer::singleShot(std::chrono::seconds(1), this, [=, this] {
                if (!question.stop_requested())
                    lookAt(path);
            });
        }
        if (directory)
            directory->refreshColorTags();
        listEntries();
    });
}

// Told even when the list is the same: somebody may wait to learn that a folder is missing.
void IVFolderHeading::listEntries()
{
    DirectoryList directories;
    for (const fs::path &path : m_paths) {
        const std::shared_ptr<IVDirectory> directory = m_entries.at(path).directory;
        if (directory && !directories.contains(directory))
            directories.append(directory);
    }
    if (hasDirectoryList() && directories == listedDirectories())
        Q_EMIT directoriesChanged();
    else
        setDirectories(directories);
}

bool IVBookmarks::takesRows(const Paths &rows) const
{
    return std::ranges::none_of(rows, [this](const fs::path &row) { return bool(root().sourceAtPath(row)); });
}

// Places whose disk is not there now keep theirs too.
void IVBookmarks::insertRows(const Paths &rows, int index)
{
    Paths places = BrowserPrefs::sharedPrefs().userPlaces();
    std::erase_if(places, [&](const fs::path &path) { return std::ranges::find(rows, path) != rows.end(); });
    auto next = places.end();
    const DirectoryList &shown = listedDirectories();
    for (int i = index; i >= 0 && i < shown.size() && next == places.end(); ++i)
        next = std::ranges::find(places, shown[i]->path());
    places.insert(next, rows.begin(), rows.end());
    BrowserPrefs::sharedPrefs().userPlaces.set(places);
}
