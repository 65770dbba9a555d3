#pragma once

#include "IVDirectoryRoot.h"

#include <filesystem>
#include <functional>
#include <vector>

#include <QAbstractItemModel>

// A row of the sidebar: a folder at one place of the tree. The same folder may stand at several.
struct BrowserItem {
    BrowserItem *parent = nullptr;
    std::shared_ptr<IVDirectory> directory = {}; // none for what holds the headings
    std::vector<std::unique_ptr<BrowserItem>> items = {};
    bool isListed = false; // somebody has opened it
    QObject connections{}; // they end with the item
};

// The folders of the sidebar: headings, below them volumes and places, below those their folders. Rows stay
// the same while the disks change.
class SidebarModel : public QAbstractItemModel {
    Q_OBJECT
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    explicit SidebarModel(IVDirectoryRoot &root, QObject *parent = nullptr);

    std::shared_ptr<IVDirectory> directory(const QModelIndex &index) const;
    // The row of a folder, or the last one known on the way to it.
    QModelIndex indexTowards(const std::filesystem::path &path) const;

    // What becomes of files and folders that are dropped on a folder. The window sets it.
    std::function<void(const std::vector<std::filesystem::path> &files, const std::filesystem::path &folder,
        Qt::DropAction action)>
        dropFiles;
    // Gives a folder another name. The window sets it.
    std::function<bool(const std::filesystem::path &folder, const QString &name)> rename;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    bool hasChildren(const QModelIndex &parent = {}) const override;
    bool canFetchMore(const QModelIndex &parent) const override;
    void fetchMore(const QModelIndex &parent) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;

    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    Qt::DropActions supportedDropActions() const override { return Qt::MoveAction | Qt::CopyAction; }
    bool canDropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
        const QModelIndex &parent) const override;
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
        const QModelIndex &parent) override;

private:
    BrowserItem &itemAt(const QModelIndex &index) const;
    QModelIndex indexOf(const BrowserItem &item) const;
    const DirectoryList directoriesOf(const BrowserItem &item) const;
    void update(BrowserItem &item);
    void insert(BrowserItem &parent, int row, const DirectoryList &directories);
    bool isHeading(const BrowserItem &item) const { return item.parent == m_top.get(); }
    bool isPlaces(const BrowserItem &item) const { return item.directory == m_root.standardDirectories(); }
    void addPlaces(const std::vector<std::filesystem::path> &folders, int row);

    IVDirectoryRoot &m_root;
    const std::unique_ptr<BrowserItem> m_top;
};
