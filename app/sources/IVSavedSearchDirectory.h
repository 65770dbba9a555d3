#pragma once

#include "IVBaseSpotlightDirectory.h"

// The query of a file "….savedSearch", which another program wrote.
class IVSavedSearchDirectory : public IVBaseSpotlightDirectory {
public:
    IVSavedSearchDirectory(IVDirectoryRoot &root, KXFSRef file);

    std::filesystem::path path() const override { return m_file.path(); }
    QString name() const override;
    bool isInFolder() const override { return true; }

    // Renames the file. A failure is told to the user.
    void rename(const QString &name) override;
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;

private:
    const KXFSRef m_file;
};
