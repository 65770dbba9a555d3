#pragma once

#include "CommandMenu.h"
#include "SidebarModel.h"

class BrowserOutlineView;

// What can be done with folders of the sidebar. Other rows fill it themselves.
class SidebarMenu : public CommandMenu {
    Q_OBJECT
public:
    // The menu of the row that it was opened on; what takes several folders goes to all the directories.
    SidebarMenu(
        BrowserOutlineView &view, const QModelIndex &row, const SidebarModel::DirectoryList &directories);

private:
    void addPlaceEntry();
    void addLabels();
    // The menu is gone by the time the folder's disk has answered.
    void addDiskEntry(const QString &title, const std::function<void()> &work);

    BrowserOutlineView &m_view;
    const std::shared_ptr<IVDirectory> m_directory;
    const SidebarModel::DirectoryList m_directories;
};
