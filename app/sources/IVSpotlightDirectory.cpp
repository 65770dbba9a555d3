/*
 * Implements a smart folder whose name and query live in its info and whose place comes from the
 * list that owns it. Changes go into the info first, then the list saves, and then renames are
 * announced. Once removed, it has no list, and renaming, duplicating and trashing do nothing.
 */
#include "IVSpotlightDirectory.h"

#include "CommandMenu.h"
#include "IVDirectoryRoot.h"
#include "IVSpotlightController.h"
#include "SmartFolderList.h"
#include "SmartFolderRemoval.h"
#include "alert.h"
#include "icon.h"
#include "onMainThread.h"
#include "smartFolderOptions.h"
#include "text.h"

#include <QApplication>

namespace fs = std::filesystem;

IVSpotlightDirectory::IVSpotlightDirectory(IVDirectoryRoot &root)
    : IVBaseSpotlightDirectory(root)
{
}

std::shared_ptr<IVSpotlightDirectory> IVSpotlightDirectory::self()
{
    return std::static_pointer_cast<IVSpotlightDirectory>(shared_from_this());
}

// The path is made from the current name at each call, so it changes with a rename. Without a list
// it lies right below the heading.
fs::path IVSpotlightDirectory::path() const
{
    return (m_list ? m_list->listPath() : fs::path(IVSearchDirectory::searchesPath)) / name().toStdString();
}

bool IVSpotlightDirectory::isInFolder() const
{
    return m_list && m_list->isInFile();
}

void IVSpotlightDirectory::setInfoDictFromOptions(QVariantMap options)
{
    // The options may have been copied before a rename, so the name in them is replaced by the
    // present one.
    options["name"] = name();
    setInfoDict(smartFolderOptions::withQuery(options));
    if (m_list)
        m_list->save();
}

void IVSpotlightDirectory::rename(const QString &name)
{
    const QString plain = SmartFolderList::plainName(name);
    if (!m_list || plain == this->name())
        return;
    if (m_list->entryNamed(plain)) {
        // Later, when the name's field has ended: it would tell the name again as it loses the keys.
        return onMainThread([plain] {
            alert(QApplication::activeWindow(), text("The name of item cannot be changed to “%1”.", {plain}),
                text("The operation couldn't be completed.\nThe name is already taken. Please choose a "
                     "different "
                     "name."),
                {text("Ok")});
        });
    }
    // The old path has to be taken before the name changes, as path() is built from it.
    const fs::path from = path();
    m_info["name"] = plain;
    m_list->save();
    tellRenamed(from);
}

void IVSpotlightDirectory::duplicate()
{
    // The copy goes right after this entry: from index 2 it lands at 3.
    if (m_list)
        m_list->add(infoDict(), int(m_list->entries().indexOf(self())) + 1);
}

void IVSpotlightDirectory::moveToTrash()
{
    if (m_list)
        m_list->remove(self());
}

// The paths of the rows below contain this name, so they change too. When "/Searches/A" becomes
// "/Searches/B", its row C is told of "/Searches/A/C", put together from the old parent and the
// row's own unchanged name. The manual order is carried over before listeners hear of the rename.
void IVSpotlightDirectory::tellRenamed(const fs::path &from)
{
    root().manualOrders().moved(from, path());
    Q_EMIT renamed(from);
    for (const auto &row : listedDirectories())
        static_cast<IVSpotlightDirectory &>(*row).tellRenamed(from / row->path().filename());
}

// A window or menu may still hold the row, so the list pointer is cleared here and in all rows
// below, which stops them from reaching a list they no longer belong to.
void IVSpotlightDirectory::wasRemoved()
{
    m_list = nullptr;
    lose();
    for (const auto &row : listedDirectories())
        static_cast<IVSpotlightDirectory &>(*row).wasRemoved();
}

void IVSpotlightDirectory::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    // The action shares ownership, so the row lives as long as the menu can call it.
    menu.addAction(text("Rename"), [request, self = self()] { request.rename(self); });
    if (isLeaf())
        menu.addAction(text("Duplicate"), [self = self()] { self->duplicate(); });
    // Acts on all directories of the request, not just on this row.
    menu.addAction(text("Move to Trash"),
        [request] { request.perform(std::make_unique<SmartFolderRemoval>(request.directories)); });
    menu.addSeparator();
    menu.addCommand("refreshViews");
}

QIcon IVSpotlightDirectory::infoIcon() const
{
    return ::icon("minisearch");
}

QWidget *IVSpotlightDirectory::showInfo(QWidget &window, const QPoint &point)
{
    // A second call while the popover is open closes it.
    return IVSpotlightController::shared().openSettingsWindowForDirectory(self(), point, window);
}
