#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <string>

#include <Qt>

// The names that one job has given away, so that no two of its files get the same.
class ClaimedNames {
public:
    using Path = std::filesystem::path;
    using Test = std::function<bool(const Path &)>;

    explicit ClaimedNames(Qt::CaseSensitivity letterCase)
        : m_letterCase(letterCase)
    {
    }

    // The path itself, or the next of "name 1.jpg", "name 2.jpg" … that is neither claimed nor used.
    Path claim(const Path &wanted, const Test &isUsed);
    Path claimNumbered(const Path &wanted, const Test &isUsed); // never the path itself

private:
    bool take(const Path &path, const Test &isUsed);

    const Qt::CaseSensitivity m_letterCase;
    std::set<std::string> m_claimed;
    std::map<std::string, int> m_lastNumbers; // by what was wanted
};
