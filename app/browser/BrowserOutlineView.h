#pragma once

#include "SidebarModel.h"

#include <set>

#include <QTimer>
#include <QTreeView>

// The sidebar: shows the folders and tells which are chosen. Open rows are the same after a restart.
class BrowserOutlineView : public QTreeView {
    Q_OBJECT
public:
    using DirectoryList = SidebarModel::DirectoryList;

    explicit BrowserOutlineView(IVDirectoryRoot &root, QWidget *parent = nullptr);

    SidebarModel &sidebarModel() const { return *m_model; }
    DirectoryList selectedDirectories() const;
    // Opens the way to folders and selects them, as soon as their rows are known.
    void selectDirectories(const DirectoryList &directories);
    // Lets the user change its name, as soon as it is selected.
    void editDirectory(const std::shared_ptr<IVDirectory> &directory) { m_directoryToEdit = directory; }

Q_SIGNALS:
    void directoriesSelected(); // by the user
    void left(); // to the thumbnails, by a key

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void changeEvent(QEvent *event) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void rowsInserted(const QModelIndex &parent, int start, int end) override;
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;

private:
    // The paths of a row's heading, of the row below that which it belongs to, and its own.
    using Node = QStringList;

    void colorsChanged();
    void restoreRows();
    void revealDirectories();
    Node nodeOf(const QModelIndex &index) const;
    void saveExpandedNodes();

    SidebarModel *const m_model;
    std::set<Node> m_nodesToExpand; // until they are known
    std::vector<std::filesystem::path> m_pathsToSelect; // until they are known
    std::shared_ptr<IVDirectory> m_directoryToEdit;
    QTimer m_restoring;
    bool m_isBusy = false; // what happens is not the user's doing
};
