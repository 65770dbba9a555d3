/*
 * Answers a search from the index, then walks the folders of its scope to correct the index, the
 * hits and the watches. recall() fills m_folders and the queue m_waiting and has to run before
 * work(), which reads one folder after another; each reading queues the subfolders that weren't
 * met yet. Other threads hand in changes through m_changes, which the mutex guards; the rest
 * belongs to the worker. News gathers in m_changed and m_hasNews until deliver() passes it on.
 */
#include "SearchWalk.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

constexpr std::chrono::milliseconds betweenSearchNews{700};

} // namespace

SearchWalk::SearchWalk(
    SearchQuery query, SearchScope scope, const fs::path &index, SearchWatches watches, Deliver deliver)
    : m_query(std::move(query))
    , m_scope(std::move(scope))
    , m_index(index)
    , m_watches(std::move(watches))
    , m_deliver(std::move(deliver))
{
}

void SearchWalk::recall(const std::stop_token &stop)
{
    m_scope.resolve();
    for (const std::string &root : m_scope.roots()) {
        for (auto &[path, files] : m_index.foldersIn(root)) {
            if (stop.stop_requested())
                return;
            // A folder that an earlier root brought is kept as it is, and one that the scope
            // leaves out isn't recalled.
            if (m_folders.contains(path) || !m_scope.contains(path))
                continue;
            Folder &folder = m_folders[path];
            folder.files = std::move(files);
            findHits(folder);
        }
    }
    m_hasNews = true;
    deliver(false);
    for (const std::string &root : m_scope.roots())
        meet(root);
    // What is on the screen is corrected and watched first.
    for (auto &[path, folder] : m_folders) {
        // Apart from the roots, known folders without hits stay unmet until the reading of their
        // parent queues or forgets them.
        if (!folder.hits.empty() && !std::exchange(folder.isMet, true))
            m_waiting.push_front(path);
    }
}

void SearchWalk::work(const std::stop_token &stop)
{
    while (!stop.stop_requested()) {
        // Makes the next delivery due at once, instead of up to 700 ms after the last one.
        if (takeChanges(stop))
            m_nextDelivery = {};
        // What is added after takeChanges() stays in m_changes for another call of work();
        // hasChanges() tells of it.
        if (m_waiting.empty())
            return stop.stop_requested() ? void() : deliver(true);
        const std::string path = std::move(m_waiting.front());
        m_waiting.pop_front();
        // A path can still wait here after forgetOthers() has dropped its folder, and read() needs
        // a folder that is known.
        if (m_folders.contains(path))
            read(path, stop);
        // Passes the flag on as it stands: once complete, a search isn't called incomplete again
        // because of later changes.
        if (Clock::now() >= m_nextDelivery && !stop.stop_requested())
            deliver(m_isComplete);
    }
    m_index.save();
}

void SearchWalk::addChanges(const QuarvQueue::Names &paths, Origin origin)
{
    std::lock_guard lock(m_mutex);
    m_changes[origin].insert(paths.begin(), paths.end());
}

bool SearchWalk::hasChanges() const
{
    std::lock_guard lock(m_mutex);
    return !m_changes[Watched].empty() || !m_changes[Own].empty();
}

// The folder above a path is read again, and all that lies below the path.
bool SearchWalk::takeChanges(const std::stop_token &stop)
{
    std::unique_lock lock(m_mutex);
    const auto [watched, own] = std::exchange(m_changes, {});
    lock.unlock();

    std::set<std::string> folders;
    std::set<fs::path> ownFolders;
    for (const fs::path path : own)
        ownFolders.insert(path.parent_path());
    // A watched folder tells of such changes itself. The real path is looked up because the keys
    // of m_folders lead through no link.
    for (const fs::path &folder : ownFolders) {
        std::error_code error;
        if (const std::string real = fs::canonical(folder, error); !m_watches.contains(real))
            folders.insert(real);
    }
    // For "/a/b", both "/a/b" and "/a" are read. What lies below "/a/b/" becomes unmet, so that
    // reading "/a/b" queues it again, level by level.
    for (const std::string &path : watched) {
        folders.insert({path, fs::path(path).parent_path()});
        const std::string inside = withEndSlash(path);
        for (auto below = m_folders.lower_bound(inside);
             below != m_folders.end() && below->first.starts_with(inside); ++below)
            below->second.isMet = false;
    }
    // The set is sorted, so a parent comes before what it holds. If its reading forgets a folder,
    // that one is skipped here.
    for (const std::string &folder : folders) {
        if (m_folders.contains(folder) && !stop.stop_requested())
            read(folder, stop);
    }
    return !folders.empty();
}

void SearchWalk::meet(const std::string &path)
{
    if (!std::exchange(m_folders[path].isMet, true))
        m_waiting.push_back(path);
}

void SearchWalk::read(const std::string &path, const std::stop_token &stop)
{
    // The reference stays valid while meet() and forgetOthers() change the map: neither erases
    // this folder, and a std::map doesn't move its nodes.
    Folder &folder = m_folders.at(path);
    const SearchWatches::Rank rank = rankOf(folder);
    m_watches.watch(path, rank); // first, so that no change is missed
    auto result = FolderIndexer::read(path, folder.files, m_crew, stop);
    if (!result || stop.stop_requested())
        return;
    if (result->files != folder.files)
        setFiles(path, folder, std::move(result->files));
    if (rankOf(folder) != rank)
        m_watches.watch(path, rankOf(folder));
    if (result->hasMore)
        m_waiting.push_front(path);

    forgetOthers(path, result->subfolders);
    for (const std::string &name : result->subfolders) {
        if (const std::string subfolder = withEndSlash(path) + name; m_scope.contains(subfolder))
            meet(subfolder);
    }
}

void SearchWalk::setFiles(const std::string &path, Folder &folder, IndexedFiles files)
{
    const IndexedFiles before = std::exchange(folder.files, std::move(files));
    const std::vector<std::string> hits = std::move(folder.hits);
    findHits(folder);
    m_index.put(path, folder.files);

    const std::string inside = withEndSlash(path);
    for (const IndexedFile &file : folder.files) {
        // Needs the files sorted by name. The hits have the same order, since findHits() goes
        // through the files, and so can be searched the same way.
        const auto old = std::ranges::lower_bound(before, file.name, {}, &IndexedFile::name);
        if (old == before.end() || old->name != file.name || *old == file
            || !std::ranges::binary_search(folder.hits, file.name))
            continue;
        m_changed.insert({inside + file.name, inside + "._" + file.name});
        if (old->sidecarStamp != file.sidecarStamp)
            m_changed.insert(fs::path(inside + file.name).replace_extension(".xmp")); // however it is spelled
    }
    m_hasNews |= hits != folder.hits || !m_changed.empty();
}

void SearchWalk::findHits(Folder &folder)
{
    folder.hits.clear();
    for (const IndexedFile &file : folder.files) {
        if (m_query.matches(file.name, file.facts))
            folder.hits.push_back(file.name);
    }
}

// All that is known below a folder, but lies in none of its subfolders.
void SearchWalk::forgetOthers(const std::string &path, const std::set<std::string> &subfolders)
{
    const std::string inside = withEndSlash(path);
    for (auto below = m_folders.upper_bound(inside);
         below != m_folders.end() && below->first.starts_with(inside);) {
        const std::string &known = below->first;
        // With "/a/" as inside, "/a/b/c" gives "b". For "/a/b" no slash follows, the length
        // becomes huge and substr() takes the rest, again "b".
        if (subfolders.contains(
                known.substr(inside.size(), known.find('/', inside.size()) - inside.size()))) {
            ++below;
            continue;
        }
        // Emptied before it is erased, so that the index and the news lose its files too. The name
        // known refers to the map's own key and ends with erase().
        if (!below->second.files.empty())
            setFiles(known, below->second, {});
        m_watches.remove(known);
        below = m_folders.erase(below);
    }
}

SearchWatches::Rank SearchWalk::rankOf(const Folder &folder)
{
    if (!folder.hits.empty())
        return SearchWatches::WithHits;
    return folder.files.empty() ? SearchWatches::Empty : SearchWatches::WithPictures;
}

// The index is written first: a search that takes this one's place begins with the same hits.
void SearchWalk::deliver(bool isComplete)
{
    m_index.save();
    m_nextDelivery = Clock::now() + betweenSearchNews;
    // A change of the flag alone is news too, even when the hits are the same.
    m_hasNews |= std::exchange(m_isComplete, isComplete) != isComplete;
    if (!std::exchange(m_hasNews, false))
        return;
    SearchNews news{{}, std::exchange(m_changed, {}), isComplete};
    for (const auto &[path, folder] : m_folders) {
        for (const std::string &name : folder.hits)
            news.hits.push_back(withEndSlash(path) + name);
    }
    m_deliver(news);
}
