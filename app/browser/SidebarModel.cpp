#include "SidebarModel.h"

#include "BrowserPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "KXImageTextFieldCell.h"
#include "fileUrls.h"
#include "isInside.h"

#include <algorithm>
#include <iterator>

#include <QMimeData>

namespace fs = std::filesystem;

SidebarModel::SidebarModel(IVDirectoryRoot &root, QObject *parent)
    : QAbstractItemModel(parent)
    , m_root(root)
    , m_top(std::make_unique<BrowserItem>())
{
    m_top->isListed = true;
    insert(*m_top, 0, root.directories());
    for (const auto &heading : m_top->items)
        fetchMore(indexOf(*heading));
    connect(&FontsAndColorsPrefs::sharedPrefs().sidebarFont, &FontSetting::changed, this,
        [this] { Q_EMIT layoutChanged(); });
}

// ---- Rows

std::shared_ptr<IVDirectory> SidebarModel::directory(const QModelIndex &index) const
{
    return itemAt(index).directory;
}

QModelIndex SidebarModel::indexTowards(const fs::path &path) const
{
    const auto start = m_root.directoryWithPrefixPath(path);
    const BrowserItem *found = nullptr;
    // Places first, which stand below.
    for (auto heading = m_top->items.rbegin(); heading != m_top->items.rend() && !found; ++heading) {
        for (const auto &item : (*heading)->items) {
            if (item->directory == start)
                found = item.get();
        }
    }
    for (const BrowserItem *next = found; next;) {
        found = next;
        const auto inner = std::ranges::find_if(
            found->items, [&](const auto &item) { return isInside(path, item->directory->path()); });
        next = inner == found->items.end() ? nullptr : inner->get();
    }
    return found ? indexOf(*found) : QModelIndex();
}

BrowserItem &SidebarModel::itemAt(const QModelIndex &index) const
{
    return index.isValid() ? *static_cast<BrowserItem *>(index.internalPointer()) : *m_top;
}

QModelIndex SidebarModel::indexOf(const BrowserItem &item) const
{
    if (!item.parent)
        return {};
    const auto place = std::ranges::find(item.parent->items, &item, &std::unique_ptr<BrowserItem>::get);
    return createIndex(int(place - item.parent->items.begin()), 0, &item);
}

QModelIndex SidebarModel::index(int row, int column, const QModelIndex &parent) const
{
    const auto &items = itemAt(parent).items;
    if (column != 0 || row < 0 || row >= int(items.size()))
        return {};
    return createIndex(row, column, items[size_t(row)].get());
}

QModelIndex SidebarModel::parent(const QModelIndex &index) const
{
    const BrowserItem *parent = itemAt(index).parent;
    return parent ? indexOf(*parent) : QModelIndex();
}

int SidebarModel::rowCount(const QModelIndex &parent) const
{
    return int(itemAt(parent).items.size());
}

// A folder may hold others until it is known to hold none.
bool SidebarModel::hasChildren(const QModelIndex &parent) const
{
    const BrowserItem &item = itemAt(parent);
    if (!item.directory)
        return true;
    return !item.directory->isLeaf()
        && (!item.directory->hasDirectoryList() || !item.directory->directories().isEmpty());
}

bool SidebarModel::canFetchMore(const QModelIndex &parent) const
{
    return !itemAt(parent).isListed;
}

void SidebarModel::fetchMore(const QModelIndex &parent)
{
    BrowserItem &item = itemAt(parent);
    item.isListed = true;
    update(item);
}

const SidebarModel::DirectoryList SidebarModel::directoriesOf(const BrowserItem &item) const
{
    return item.directory->directories();
}

// Only what differs is told, so that the rest stays open and selected.
void SidebarModel::update(BrowserItem &item)
{
    const DirectoryList now = directoriesOf(item);
    const QSet<std::shared_ptr<IVDirectory>> remaining(now.begin(), now.end());
    const QModelIndex parent = indexOf(item);
    auto &items = item.items;
    QSet<std::shared_ptr<IVDirectory>> known;
    for (int row = int(items.size()) - 1; row >= 0; --row) {
        const auto &directory = items[size_t(row)]->directory;
        if (remaining.contains(directory)) {
            known.insert(directory);
            continue;
        }
        beginRemoveRows(parent, row, row);
        items.erase(items.begin() + row);
        endRemoveRows();
    }
    for (int row = 0; row < now.size(); ++row) {
        int end = row;
        while (end < now.size() && !known.contains(now[end]))
            ++end;
        if (end > row) {
            insert(item, row, now.mid(row, end - row));
            row = end - 1;
            continue;
        }
        const auto place = std::find_if(items.begin() + row, items.end(),
            [&](const auto &other) { return other->directory == now[row]; });
        const int from = int(place - items.begin());
        if (from == row)
            continue;
        beginMoveRows(parent, from, from, parent, row);
        std::rotate(items.begin() + row, place, place + 1);
        endMoveRows();
    }
}

void SidebarModel::insert(BrowserItem &parent, int row, const DirectoryList &directories)
{
    std::vector<std::unique_ptr<BrowserItem>> items;
    for (const auto &directory : directories) {
        auto &item = *items.emplace_back(new BrowserItem{.parent = &parent, .directory = directory});
        const auto changed = [this, &item] { Q_EMIT dataChanged(indexOf(item), indexOf(item)); };
        connect(directory.get(), &IVDirectory::renamed, &item.connections, changed);
        connect(directory.get(), &IVDirectory::directoriesChanged, &item.connections, [=, this, &item] {
            if (item.isListed)
                update(item);
            changed();
        });
    }
    beginInsertRows(indexOf(parent), row, row + int(directories.size()) - 1);
    parent.items.insert(parent.items.begin() + row, std::make_move_iterator(items.begin()),
        std::make_move_iterator(items.end()));
    endInsertRows();
}

// ---- What a row shows

Qt::ItemFlags SidebarModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    const BrowserItem &item = itemAt(index);
    if (isHeading(item))
        return Qt::ItemIsEnabled | (isPlaces(item) ? Qt::ItemIsDropEnabled : Qt::NoItemFlags);
    const Qt::ItemFlag editable = item.directory->isRenameAllowed() ? Qt::ItemIsEditable : Qt::NoItemFlags;
    return Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemIsDropEnabled
        | editable;
}

QVariant SidebarModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const BrowserItem &item = itemAt(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return item.directory->name();
    case Qt::DecorationRole:
        return isHeading(item) ? QVariant() : item.directory->icon();
    case Qt::FontRole:
        return isHeading(item) ? FontsAndColorsPrefs::sidebarLabelFont()
                               : FontsAndColorsPrefs::sharedPrefs().sidebarFont();
    case KXImageTextFieldCell::KindRole:
        return isHeading(item) ? KXImageTextFieldCell::TitleRow : KXImageTextFieldCell::PlainRow;
    default:
        return {};
    }
}

bool SidebarModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    const auto directory = this->directory(index);
    const QString name = value.toString();
    if (role != Qt::EditRole || !rename || name.isEmpty() || name == directory->name())
        return false;
    return rename(directory->path(), name);
}

// ---- Drag and drop

QStringList SidebarModel::mimeTypes() const
{
    return {QStringLiteral("text/uri-list")};
}

QMimeData *SidebarModel::mimeData(const QModelIndexList &indexes) const
{
    std::vector<fs::path> folders;
    for (const QModelIndex &index : indexes)
        folders.push_back(directory(index)->path());
    return dataOfFiles(folders);
}

// Folders become places between the rows of that heading and on it. Everything else goes into a folder.
bool SidebarModel::canDropMimeData(
    const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) const
{
    if (!parent.isValid() || !QAbstractItemModel::canDropMimeData(data, action, row, column, parent))
        return false;
    const std::vector<fs::path> files = filesOf(*data);
    const BrowserItem &target = itemAt(parent);
    if (isPlaces(target))
        return std::ranges::all_of(files, [](const fs::path &path) {
            std::error_code ignored;
            return fs::is_directory(path, ignored);
        });
    const fs::path folder = target.directory->path();
    return row < 0 && !isHeading(target)
        && std::ranges::none_of(files, [&](const fs::path &path) { return isInside(folder, path); });
}

bool SidebarModel::dropMimeData(
    const QMimeData *data, Qt::DropAction action, int row, int, const QModelIndex &parent)
{
    const std::vector<fs::path> files = filesOf(*data);
    if (isPlaces(itemAt(parent)))
        addPlaces(files, row);
    else if (dropFiles)
        dropFiles(files, directory(parent)->path(), action);
    return false; // the view would remove the rows that were moved
}

// Places whose disk is not there now keep theirs too.
void SidebarModel::addPlaces(const std::vector<fs::path> &folders, int row)
{
    const auto isAdded = [&](const fs::path &path) {
        return std::ranges::find(folders, path) != folders.end();
    };
    std::vector<fs::path> places = BrowserPrefs::sharedPrefs().userPlaces();
    std::erase_if(places, isAdded);
    auto next = places.end();
    const DirectoryList shown = m_root.standardDirectories()->directories();
    for (int i = row; i >= 0 && i < shown.size() && next == places.end(); ++i)
        next = std::ranges::find(places, shown[i]->path());
    places.insert(next, folders.begin(), folders.end());
    BrowserPrefs::sharedPrefs().userPlaces.set(places);
}
