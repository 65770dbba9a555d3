#pragma once

#include "KXFSRef.h"
#include "SmartFolderList.h"

// The smart folders that a folder keeps in its file ".VoskSearches".
class SearchesFile : public SmartFolderList {
public:
    SearchesFile(IVDirectoryRoot &root, KXFSRef file);

    // What the file was read to hold.
    void setContents(const QVariantMap &contents);

    std::filesystem::path listPath() const override { return m_file.path(); }
    bool isInFile() const override { return true; }
    // The file goes with its last entry. A failure is told to the user.
    void save() override;

private:
    void entriesChanged() override { } // the folder hears of the new file

    const KXFSRef m_file;
    QVariantMap m_contents;
};
