#pragma once

#include "IVSearchDirectory.h"
#include "KXFSRef.h"
#include "SharedObject.h"

#include <map>

#include <QPointer>

class IVSavedSearchDirectory;
class IVSearchSettingsWindowController;
class SearchesFile;
struct SearchFile;

// Owns the smart folders: those below their heading, which it adds to the root, and those of files in
// folders.
class IVSpotlightController : public SharedObject<IVSpotlightController> {
public:
    // The index is made when a smart folder is first shown.
    IVSpotlightController(IVDirectoryRoot &root, std::filesystem::path indexFile);
    ~IVSpotlightController();

    IVSearchDirectory &searches() const { return *m_searches; }
    const std::filesystem::path &indexFile() const { return m_indexFile; }
    // The heading, a group or a file. None when there is no such list.
    SmartFolderList *listAt(const std::filesystem::path &path) const;

    // Beside a point of a window. While a popover is open, it closes that instead.
    QWidget *openSettingsWindowForDirectory(
        const SmartFolderList::Entry &folder, const QPoint &point, QWidget &window);

private:
    IVDirectory::DirectoryList directoriesForSearchFile(const SearchFile &file);

    IVDirectoryRoot &m_root;
    const std::filesystem::path m_indexFile;
    const std::shared_ptr<IVSearchDirectory> m_searches;
    std::map<KXFSRef, std::unique_ptr<SearchesFile>> m_files;
    std::map<KXFSRef, std::shared_ptr<IVSavedSearchDirectory>> m_savedSearches;
    QPointer<IVSearchSettingsWindowController> m_settings;
};
