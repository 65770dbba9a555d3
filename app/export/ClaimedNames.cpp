#include "ClaimedNames.h"

#include "freeNames.h"

#include <QString>

ClaimedNames::Path ClaimedNames::claim(const Path &wanted, const Test &isUsed)
{
    return take(wanted, isUsed) ? wanted : claimNumbered(wanted, isUsed);
}

ClaimedNames::Path ClaimedNames::claimNumbered(const Path &wanted, const Test &isUsed)
{
    for (int &number = m_lastNumbers[wanted];;) {
        if (const Path path = numberedPath(wanted, ++number); take(path, isUsed))
            return path;
    }
}

bool ClaimedNames::take(const Path &path, const Test &isUsed)
{
    const std::string key = m_letterCase == Qt::CaseSensitive
        ? path.string()
        : QString::fromStdString(path).toCaseFolded().toStdString();
    return !m_claimed.contains(key) && !isUsed(path) && m_claimed.insert(key).second;
}
