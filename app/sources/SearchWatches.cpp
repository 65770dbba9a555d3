/*
 * Keeps at most m_limit watches, sorted by rank, and turns the names that a watch reports into
 * full paths. When all are in use, makeRoom() gives up a watch of lower rank before watch() asks
 * for the new one.
 */
#include "SearchWatches.h"

#include "SearchScope.h"

#include <algorithm>

SearchWatches::SearchWatches(QuarvQueue &watcher, QuarvQueue::Changed changed, size_t limit)
    : m_watcher(watcher)
    , m_changed(std::move(changed))
    , m_limit(limit)
{
}

// Asks the system also for a folder that is watched: another may stand at its path now.
void SearchWatches::watch(const std::string &folder, Rank rank)
{
    if (!contains(folder) && !makeRoom(rank))
        return;
    auto watch = m_watcher.addPath(folder, [folder, changed = m_changed](const QuarvQueue::Names &names) {
        QuarvQueue::Names paths;
        for (const std::string &name : names)
            paths.insert(withEndSlash(folder) + name);
        // Without names, the folder as a whole counts as changed.
        changed(names.empty() ? QuarvQueue::Names{folder} : paths);
    });
    // The old watch goes only after the new one was asked for, and from whatever rank it had, so a
    // folder has one rank at most.
    remove(folder);
    if (watch)
        m_watches[rank][folder] = std::move(watch);
}

void SearchWatches::remove(const std::string &folder)
{
    for (Watches &watches : m_watches)
        watches.erase(folder);
}

bool SearchWatches::contains(const std::string &folder) const
{
    return std::ranges::any_of(m_watches, [&](const Watches &watches) { return watches.contains(folder); });
}

bool SearchWatches::makeRoom(Rank rank)
{
    if (m_watches[Empty].size() + m_watches[WithPictures].size() + m_watches[WithHits].size() < m_limit)
        return true;
    // At the limit, WithHits takes from Empty first, then from WithPictures; Empty can take from
    // none. Equal ranks never displace each other.
    for (int lower = Empty; lower < rank; ++lower) {
        if (Watches &watches = m_watches[size_t(lower)]; !watches.empty()) {
            watches.erase(watches.begin());
            return true;
        }
    }
    return false;
}
