#include "FileTrees.h"

void FileTrees::add(const Path &path)
{
    if (!path.empty())
        m_paths.insert(path.native() + '/');
}

// Like an item without a name.
void FileTrees::addFolderItself(const Path &folder)
{
    if (!folder.empty())
        m_paths.insert(folder.native() + "//");
}

bool FileTrees::touch(const Path &path) const
{
    if (m_paths.empty() || path.empty())
        return false;
    const std::string whole = path.native() + '/';
    if (const auto next = m_paths.lower_bound(whole); next != m_paths.end() && next->starts_with(whole))
        return true;
    for (size_t end = whole.find('/'); end != std::string::npos; end = whole.find('/', end + 1)) {
        if (m_paths.contains(whole.substr(0, end + 1)))
            return true;
    }
    return false;
}
