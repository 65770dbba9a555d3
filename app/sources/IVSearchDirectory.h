/*
 * Joins a heading of the sidebar with a list of smart folders, so that changed entries become its
 * rows.
 */
#pragma once

#include "IVSpecialDirectory.h"
#include "SmartFolderList.h"

// The heading of the smart folders, which the browser's settings keep.
class IVSearchDirectory : public IVSpecialDirectory, public SmartFolderList {
public:
    // Also the parent path of a smart folder that belongs to no list.
    static constexpr const char *searchesPath = "/Searches";

    explicit IVSearchDirectory(IVDirectoryRoot &root);

    void refresh() override;
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    // Accepts just what movedRow() can resolve; insertRows() then resolves the same rows again to
    // move them.
    bool takesRows(const Paths &rows) const override { return bool(movedRow(rows)); }
    void insertRows(const Paths &rows, int index) override { moveHere(movedRow(rows), index); }

    std::filesystem::path listPath() const override { return path(); }
    void save() override;

private:
    void followFolders(const std::filesystem::path &from, const std::filesystem::path &to);
    void entriesChanged() override { setDirectories(rows()); }
};
