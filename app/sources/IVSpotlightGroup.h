#pragma once

#include "IVSpotlightDirectory.h"
#include "SmartFolderList.h"

// An entry that holds others, and has no query of its own.
class IVSpotlightGroup : public IVSpotlightDirectory, public SmartFolderList {
public:
    explicit IVSpotlightGroup(IVDirectoryRoot &root);

    QVariantMap infoDict() const override;
    void setInfoDict(const QVariantMap &info) override;

    bool isLeaf() const override { return false; }
    QIcon infoIcon() const override { return {}; }
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    bool takesRows(const Paths &rows) const override { return bool(movedRow(rows)); }
    void insertRows(const Paths &rows, int index) override { moveHere(movedRow(rows), index); }

    std::filesystem::path listPath() const override { return path(); }
    void save() override;

private:
    void entriesChanged() override { setDirectories(rows()); }
};
