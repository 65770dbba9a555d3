#include "FileTrees.h"

#include "LinkedFolders.h"

// A link counts as well as what it leads to.
void FileTrees::add(const Path &path)
{
    if (path.empty())
        return;
    m_paths.insert(path.native() + '/');
    m_paths.insert(LinkedFolders::resolved(path).native() + '/');
}

// Like an item without a name.
void FileTrees::addFolderItself(const Path &folder)
{
    if (folder.empty())
        return;
    m_paths.insert(folder.native() + "//");
    m_paths.insert(LinkedFolders::resolved(folder).native() + "//");
}

bool FileTrees::touch(const Path &path) const
{
    if (m_paths.empty() || path.empty())
        return false;
    if (touchName(path))
        return true;
    const Path real = LinkedFolders::resolved(path);
    return real != path && touchName(real);
}

bool FileTrees::touchName(const Path &path) const
{
    const std::string whole = path.native() + '/';
    if (const auto next = m_paths.lower_bound(whole); next != m_paths.end() && next->starts_with(whole))
        return true;
    for (size_t end = whole.find('/'); end != std::string::npos; end = whole.find('/', end + 1)) {
        if (m_paths.contains(whole.substr(0, end + 1)))
            return true;
    }
    return false;
}
