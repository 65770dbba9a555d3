#pragma once

#include "IVDirectoryRoot.h"

#include <filesystem>
#include <functional>
#include <vector>

#include <QAbstractItemModel>
#include <QDeadlineTimer>

// A row of the sidebar: a folder at one place of the tree. The same folder may stand at several.
struct BrowserItem {
    BrowserItem *parent = nullptr;
    int row = 0; // among the items of its parent
    std::shared_ptr<IVDirectory> directory = {}; // none for what holds the headings
    std::vector<std::unique_ptr<BrowserItem>> items = {};
    bool isListed = false; // somebody has opened it
    bool isOpen = false;
    std::shared_ptr<IVDirectory::Listing> listing = {}; // while it is open, and all above it
    // Until its folder is listed: what a glance into it has shown, and how long that is believed.
    bool seemsLeaf = false;
    QDeadlineTimer nextGlance{};
    QObject connections{}; // they end with the item
};

// The folders of the sidebar: headings, below them sources, volumes and places, below those their folders.
// Rows stay the same while the disks change.
class SidebarModel : public QAbstractItemModel {
    Q_OBJECT
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    explicit SidebarModel(IVDirectoryRoot &root, QObject *parent = nullptr);

    IVDirectoryRoot &root() const { return m_root; }
    std::shared_ptr<IVDirectory> directory(const QModelIndex &index) const;
    static bool isHeading(const QModelIndex &index) { return index.isValid() && !index.parent().isValid(); }
    QModelIndex placesHeading() const;
    // The row of a folder, or the last one known on the way to it. The way begins at a row that the folder
    // lies in, else at its place or volume.
    QModelIndex indexTowards(const std::filesystem::path &path, const QModelIndex &start = {}) const;
    // The row of what is not on a disk, if it is known. The rows above it are listed for that.
    QModelIndex indexOfSource(const IVDirectory &source);
    // For a row that is drawn. Has a worker glance into a folder that isn't listed, and tells a change later.
    bool showsArrow(const QModelIndex &index);
    // To be told by the view. What is in a closed row isn't followed.
    void setOpen(const QModelIndex &index, bool isOpen);

    // The folders of a drag that began in a sidebar. They are offered to nobody else.
    static std::vector<std::filesystem::path> draggedFolders(const QMimeData &data);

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

private:
    BrowserItem &itemAt(const QModelIndex &index) const;
    QModelIndex indexOf(const BrowserItem &item) const;
    const BrowserItem *entryOf(const std::filesystem::path &path) const;
    bool isHeading(const BrowserItem &item) const { return item.parent == m_top.get(); }

    void updateListings(BrowserItem &item);
    void update(BrowserItem &item);
    void removeOthers(BrowserItem &item, const DirectoryList &directories);
    void sortLike(BrowserItem &item, const DirectoryList &directories);
    void insertMissing(BrowserItem &item, const DirectoryList &directories);
    void insert(BrowserItem &parent, int row, const DirectoryList &directories);

    IVDirectoryRoot &m_root;
    const std::unique_ptr<BrowserItem> m_top;
};
