/*
 * Connects smart folders to the directory root: it adds their heading and supplies the rows for
 * search files found in folders. It keeps one object for each file reference, so reading a file
 * again updates the existing rows. It also holds the one settings popover.
 */
#include "IVSpotlightController.h"

#include "IVDirectoryRoot.h"
#include "IVSavedSearchDirectory.h"
#include "IVSearchSettingsWindowController.h"
#include "SearchesFile.h"
#include "entryNames.h"

IVSpotlightController::IVSpotlightController(IVDirectoryRoot &root, std::filesystem::path indexFile)
    : m_root(root)
    , m_indexFile(std::move(indexFile))
    , m_searches(std::make_shared<IVSearchDirectory>(root))
{
    root.addHeading(m_searches);
    root.directoriesOfSearchFile = std::bind_front(&IVSpotlightController::directoriesForSearchFile, this);
}

IVSpotlightController::~IVSpotlightController()
{
    // The callback is bound to this object, so the root must not keep it any longer.
    m_root.directoriesOfSearchFile = nullptr;
}

SmartFolderList *IVSpotlightController::listAt(const std::filesystem::path &path) const
{
    if (path == m_searches->path())
        return m_searches.get();
    for (const auto &[ref, list] : m_files) {
        if (list->listPath() == path)
            return list.get();
    }
    // For groups, which are rows themselves. The cast gives null for a row that is no list, or for
    // no row.
    return dynamic_cast<SmartFolderList *>(m_root.sourceAtPath(path).get());
}

QWidget *IVSpotlightController::openSettingsWindowForDirectory(
    const SmartFolderList::Entry &folder, const QPoint &point, QWidget &window)
{
    // A closed popover is hidden at once but deleted later, so the pointer alone doesn't tell
    // whether one is open.
    if (m_settings && !m_settings->isHidden())
        m_settings->close();
    else
        m_settings = new IVSearchSettingsWindowController(folder, point, window);
    return m_settings;
}

IVDirectory::DirectoryList IVSpotlightController::directoriesForSearchFile(const SearchFile &file)
{
    if (file.ref.path().filename() == entryNames::searchesFile) {
        auto &list = m_files[file.ref];
        if (!list)
            list = std::make_unique<SearchesFile>(m_root, file.ref);
        list->setContents(file.contents);
        return list->rows();
    }
    // A missing version reads as 0 and gives no rows either.
    if (file.contents["CompatibleVersion"].toDouble() != 1)
        return {};
    auto &saved = m_savedSearches[file.ref];
    if (!saved)
        saved = std::make_shared<IVSavedSearchDirectory>(m_root, file.ref);
    saved->setInfoDict(file.contents);
    return {saved};
}
