#include "ClaimedNames.h"

#include "FileGroup.h"
#include "freeNames.h"

#include <QString>

ClaimedNames::Path ClaimedNames::claim(const Path &wanted, const Test &isUsed, const std::string &shot)
{
    return take(wanted, isUsed, shot) ? wanted : claimNumbered(wanted, isUsed, shot);
}

ClaimedNames::Path ClaimedNames::claimNumbered(
    const Path &wanted, const Test &isUsed, const std::string &shot)
{
    const auto ofShot = std::pair(shot, FileGroups::shotOf(wanted));
    if (const auto given = m_numbersOfShots.find(ofShot); given != m_numbersOfShots.end()) {
        if (const Path path = numberedPath(wanted, given->second); take(path, isUsed, shot))
            return path;
    }
    for (int &number = m_lastNumbers[wanted];;) {
        const Path path = numberedPath(wanted, ++number);
        if (!take(path, isUsed, shot))
            continue;
        if (!shot.empty())
            m_numbersOfShots[ofShot] = number;
        return path;
    }
}

bool ClaimedNames::take(const Path &path, const Test &isUsed, const std::string &shot)
{
    const std::string key = m_letterCase == Qt::CaseSensitive
        ? path.string()
        : QString::fromStdString(path).toCaseFolded().toStdString();
    const auto holder = shot.empty() ? m_shots.end() : m_shots.find(FileGroups::shotOf(path));
    if (m_claimed.contains(key) || (holder != m_shots.end() && holder->second != shot) || isUsed(path))
        return false;
    if (!shot.empty())
        m_shots.emplace(FileGroups::shotOf(path), shot);
    return m_claimed.insert(key).second;
}
