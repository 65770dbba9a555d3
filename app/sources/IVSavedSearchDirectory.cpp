/*
 * Shows a saved search file as a row named after the file without its ending, and renames the file
 * on disk before it announces the new name.
 */
#include "IVSavedSearchDirectory.h"

#include "CommandMenu.h"
#include "Notifier.h"
#include "SmartFolderList.h"
#include "entryNames.h"
#include "failureReason.h"
#include "freeNames.h"
#include "text.h"

IVSavedSearchDirectory::IVSavedSearchDirectory(IVDirectoryRoot &root, KXFSRef file)
    : IVBaseSpotlightDirectory(root)
    , m_file(std::move(file))
{
}

QString IVSavedSearchDirectory::name() const
{
    return QString::fromStdString(path().stem());
}

void IVSavedSearchDirectory::rename(const QString &name)
{
    // An ending that was typed along with the name isn't added twice.
    std::string fileName = SmartFolderList::plainName(name).toStdString();
    if (!fileName.ends_with(entryNames::savedSearchEnding))
        fileName += entryNames::savedSearchEnding;
    const std::filesystem::path from = path();
    try {
        renameToFree(from, from.parent_path() / fileName);
    } catch (const std::exception &error) {
        return Notifier::warn(
            text("The name of item cannot be changed to “%1”.", {name}), failureReason(error));
    }
    // Reached only when the file has its new name. The references are told first, then renamed()
    // goes out with the old path, which was kept from before the move.
    KXFSRef::moved(from, from.parent_path() / fileName);
    Q_EMIT renamed(from);
}

void IVSavedSearchDirectory::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    menu.addAction(text("Rename"), [request, self = shared_from_this()] { request.rename(self); });
    menu.addCommand("refreshViews");
}
