/*
 * Keeps the visited folder lists in order, with m_place as the one shown now, or -1 for none. go
 * doesn't check its range, so canGo has to be asked first.
 */
#include "FolderHistory.h"

#include <algorithm>

namespace {

constexpr size_t mostVisits = 100;

} // namespace

void FolderHistory::visit(const DirectoryList &directories)
{
    if (canGo(0) && std::ranges::is_permutation(directories, m_visits[m_place]))
        return;
    // A new visit drops those ahead: at place 1 of 4, two remain before it is added.
    m_visits.resize(m_place + 1);
    m_visits.push_back(directories);
    if (m_visits.size() > mostVisits)
        m_visits.pop_front();
    m_place = int(m_visits.size()) - 1;
}

void FolderHistory::forget(const std::function<bool(const std::shared_ptr<IVDirectory> &)> &isGone)
{
    for (int visit = int(m_visits.size()) - 1; visit >= 0; --visit) {
        if (std::ranges::none_of(m_visits[visit], isGone))
            continue;
        m_visits.erase(m_visits.begin() + visit);
        // Losing visit 1 while at place 3 moves the place to 2, still the same folders.
        m_place -= visit <= m_place;
    }
}

bool FolderHistory::canGo(int steps) const
{
    return m_place + steps >= 0 && m_place + steps < std::ssize(m_visits);
}

const FolderHistory::DirectoryList &FolderHistory::go(int steps)
{
    m_place += steps;
    return m_visits[m_place];
}
