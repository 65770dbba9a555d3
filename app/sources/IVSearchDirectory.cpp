/*
 * Loads the smart folders from the browser's settings and saves them there again. When a folder
 * moves on disk, the definitions that mention it are rewritten, loaded and saved.
 */
#include "IVSearchDirectory.h"

#include "BrowserPrefs.h"
#include "CommandMenu.h"
#include "Trash.h"
#include "smartFolderOptions.h"
#include "text.h"

namespace {

// Goes through all levels, each row before those below it, so the lower rows are listed after
// their parent was refreshed.
void refreshRowsOf(IVDirectory &directory)
{
    for (const auto &row : directory.directories()) {
        row->refresh();
        refreshRowsOf(*row);
    }
}

} // namespace

IVSearchDirectory::IVSearchDirectory(IVDirectoryRoot &root)
    : IVSpecialDirectory(root, searchesPath, text("Search For"))
    , SmartFolderList(root)
{
    // An empty stored list can't be told from none, so it brings the defaults too.
    const QVariantList stored = BrowserPrefs::sharedPrefs().searchList();
    load(stored.isEmpty() ? smartFolderOptions::defaultList() : stored);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this, &IVSearchDirectory::followFolders);
}

// One that went to the trash is expected back where it was.
void IVSearchDirectory::followFolders(const std::filesystem::path &from, const std::filesystem::path &to)
{
    // Without a change in the definitions nothing is reloaded or written.
    const QVariantList before = definitions();
    const QVariantList now = smartFolderOptions::afterMove(before, from, to);
    if (now == before || Trash::contains(to))
        return;
    load(now);
    save();
}

// Also when volumes come and go, which changes what "this computer" is.
void IVSearchDirectory::refresh()
{
    refreshRowsOf(*this);
}

void IVSearchDirectory::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    addCreatingEntries(menu, request);
    menu.addSeparator();
    menu.addCommand("refreshViews");
}

void IVSearchDirectory::save()
{
    BrowserPrefs::sharedPrefs().searchList.set(definitions());
}
