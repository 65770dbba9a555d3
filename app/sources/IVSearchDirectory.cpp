#include "IVSearchDirectory.h"

#include "BrowserPrefs.h"
#include "CommandMenu.h"
#include "smartFolderOptions.h"
#include "text.h"

namespace {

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
    const QVariantList stored = BrowserPrefs::sharedPrefs().searchList();
    load(stored.isEmpty() ? smartFolderOptions::defaultList() : stored);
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
