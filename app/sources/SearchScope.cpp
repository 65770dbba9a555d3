#include "SearchScope.h"

#include "BrowserPrefs.h"
#include "VolumeTable.h"
#include "entryNames.h"
#include "systemFolder.h"

#include <algorithm>

#include <QUrl>

namespace fs = std::filesystem;

SearchScope::SearchScope(const QStringList &scopes)
{
    for (const QString &scope : scopes) {
        if (scope.startsWith('/')) {
            m_roots.push_back(scope.toStdString());
        } else if (const QUrl url(scope); url.isLocalFile()) {
            m_roots.push_back(url.toLocalFile().toStdString());
        } else if (scope == "kMDQueryScopeHome") {
            m_roots.push_back(systemFolder(QStandardPaths::HomeLocation));
        } else if (scope.startsWith("kMDQueryScopeNetwork")) {
            for (const Volume &volume : VolumeTable::shared().mountedVolumes()) {
                if (volume.kind == Volume::Kind::Network)
                    m_roots.push_back(volume.path);
            }
        } else {
            addComputer();
        }
    }
}

// The folders of the volume at "/" are the system's.
void SearchScope::addComputer()
{
    std::vector<fs::path> folders = BrowserPrefs::sharedPrefs().userPlaces();
    for (const Volume &volume : VolumeTable::shared().mountedVolumes())
        folders.push_back(volume.path);
    std::erase_if(folders, [](const fs::path &folder) {
        const auto volume = VolumeTable::shared().volumeOf(folder);
        return volume && volume->kind == Volume::Kind::Network;
    });
    folders.insert(folders.begin(), systemFolder(QStandardPaths::HomeLocation));
    std::erase(folders, "/");
    m_roots.insert(m_roots.end(), folders.begin(), folders.end());
}

void SearchScope::resolve()
{
    for (const std::string &root : std::exchange(m_roots, {})) {
        std::error_code error;
        const std::string real = fs::canonical(root, error);
        if (!error && std::ranges::find(m_roots, real) == m_roots.end())
            m_roots.push_back(real);
    }
}

bool SearchScope::contains(const std::string &folder) const
{
    std::string_view above = folder;
    while (std::ranges::find(m_roots, above) == m_roots.end()) {
        const size_t slash = above.rfind('/');
        const std::string_view name = above.substr(slash + 1);
        if (slash == std::string::npos || name.empty() || entryNames::isClosed(name))
            return false;
        above = above.substr(0, std::max<size_t>(slash, 1));
    }
    const auto volume = VolumeTable::shared().volumeOf(folder);
    return !volume || volume->path.native().size() <= above.size()
        || (volume->isBrowsable() && volume->kind != Volume::Kind::Network);
}
