#include "SidebarMenu.h"

#include "BrowserOutlineView.h"
#include "BrowserPrefs.h"
#include "KXColorMenuView.h"
#include "Workspace.h"
#include "fileCommands.h"
#include "isInside.h"
#include "newFolders.h"
#include "text.h"

namespace fs = std::filesystem;
using DirectoryList = SidebarModel::DirectoryList;

namespace {

DirectoryList foldersOf(DirectoryList directories)
{
    directories.removeIf([](const auto &directory) { return !directory->isOnDisk(); });
    return directories;
}

// A folder takes those in it along.
std::vector<fs::path> outermost(std::vector<fs::path> folders)
{
    std::ranges::sort(folders);
    const auto inner = std::unique(folders.begin(), folders.end(),
        [](const auto &outer, const auto &next) { return isInside(next, outer); });
    folders.erase(inner, folders.end());
    return folders;
}

void newFolder(BrowserOutlineView &view, const QPersistentModelIndex &row)
{
    if (!row.isValid())
        return;
    const auto parent = view.sidebarModel().directory(row);
    const fs::path path = makeNewFolder(parent->path(), &view);
    if (const auto directory = path.empty() ? nullptr : view.sidebarModel().root().directoryAtPath(path)) {
        parent->refresh();
        view.editDirectory(directory);
        view.chooseDirectory(directory, row);
    }
}

} // namespace

SidebarMenu::SidebarMenu(BrowserOutlineView &view, const QModelIndex &row, const DirectoryList &directories)
    : CommandMenu({}, &view)
    , m_view(view)
    , m_directory(view.sidebarModel().directory(row))
    , m_directories(foldersOf(directories))
{
    if (!m_directory->isOnDisk()) {
        m_directory->fillMenu(*this, view.request(directories));
        return;
    }
    const QPersistentModelIndex kept(row);
    addPlaceEntry();
    addSeparator();
    addDiskEntry(text("New Folder"), [&view, kept] { newFolder(view, kept); });
    addSeparator();
    if (std::ranges::all_of(m_directories, &IVDirectory::isMoveToTrashAllowed))
        addDiskEntry(text("Move to Trash"), [&view, folders = m_directories] {
            fileCommands::moveToTrash(outermost(pathsOf(folders)), &view);
        });
    addSeparator();
    if (m_directory->isRenameAllowed())
        addAction(text("Rename"), [&view, kept] { view.editRow(kept); });
    addAction(text("Reveal in File Manager"), [this] { Workspace::reveal(pathsOf(m_directories)); });
    addLabels();
    addCommand("refreshViews");
}

void SidebarMenu::addPlaceEntry()
{
    BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    IVDirectoryRoot &root = m_view.sidebarModel().root();
    const fs::path path = m_directory->path();
    if (root.standardDirectories()->directories().contains(m_directory))
        addAction(text("Remove from Sidebar"), [&prefs, path] {
            prefs.removeFromUserPlaces(path);
        })->setEnabled(!IVDirectoryRoot::isFixedPlace(path));
    else
        addAction(text("Add to Sidebar"), [&prefs, path] { prefs.addToUserPlaces(path); });
}

void SidebarMenu::addLabels()
{
    KXColorMenuView *labels = KXColorMenuView::addTo(*this);
    labels->setColorTags(m_directories.last()->colorTags());
    connect(labels, &KXColorMenuView::chosen, this, [this](int label, KXFinderLabel::Operation operation) {
        for (const auto &directory : m_directories)
            directory->changeColorTag(label, operation);
    });
}

void SidebarMenu::addDiskEntry(const QString &title, const std::function<void()> &work)
{
    addAction(title,
        [this, work] { m_view.sidebarModel().root().whenReachable(m_directory->path(), &m_view, work); });
}
