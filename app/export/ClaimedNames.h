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

    // The path itself, or the next of "name 1.jpg", "name 2.jpg" … that is neither claimed nor used. For a
    // shot (FileGroups), a name is claimed whatever its ending, and its files share a number.
    Path claim(const Path &wanted, const Test &isUsed, const std::string &shot = {});
    Path claimNumbered(
        const Path &wanted, const Test &isUsed, const std::string &shot = {}); // never the path itself

private:
    bool take(const Path &path, const Test &isUsed, const std::string &shot);

    const Qt::CaseSensitivity m_letterCase;
    std::set<std::string> m_claimed;
    std::map<std::string, std::string> m_shots; // by the new one that each claims
    std::map<std::string, int> m_lastNumbers; // by what was wanted
    std::map<std::pair<std::string, std::string>, int> m_numbersOfShots; // by shot and what it wanted
};
