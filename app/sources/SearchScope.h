#pragma once

#include <string>
#include <vector>

#include <QStringList>

// The folders in which a smart folder looks. Paths are absolute and lead through no link.
class SearchScope {
public:
    // Of stored scopes: folders, their URLs, or names such as "kMDQueryScopeComputer". Nothing lies in none.
    // On the main thread.
    explicit SearchScope(const QStringList &scopes);
    // Follows the links on the way to the roots and leaves out those that aren't there. Waits for disks.
    void resolve();

    const std::vector<std::string> &roots() const { return m_roots; }
    // Below a root, hidden folders, packages, the system's volumes and other computers are left out.
    bool contains(const std::string &folder) const;

private:
    void addComputer();

    std::vector<std::string> m_roots;
};

// What the paths of all that a folder holds begin with.
inline std::string withEndSlash(const std::string &folder)
{
    return folder.ends_with('/') ? folder : folder + '/';
}
