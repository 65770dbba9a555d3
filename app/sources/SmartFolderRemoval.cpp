/*
 * Removes smart folders as a step of undo and puts them back where they were. Rows are kept as
 * paths and looked up at each redo(), which records anew what undo() needs.
 */
#include "SmartFolderRemoval.h"

#include <ranges>

#include "IVSpotlightController.h"
#include "IVSpotlightDirectory.h"
#include "text.h"

SmartFolderRemoval::SmartFolderRemoval(const IVDirectory::DirectoryList &rows)
    : QUndoCommand(::text("Move To Trash"))
    , m_rows(pathsOf(rows))
{
}

void SmartFolderRemoval::redo()
{
    m_removed.clear();
    for (const std::filesystem::path &row : m_rows) {
        const SmartFolderList *list = IVSpotlightController::shared().listAt(row.parent_path());
        const auto entry = list ? list->entryNamed(QString::fromStdString(row.filename())) : nullptr;
        if (!entry)
            continue; // it went with its group
        // Each index is taken after the earlier removals: for A and B of A, B, C both are 0.
        // Undoing in reverse inserts B at 0, then A at 0, and restores the order.
        m_removed.push_back({row.parent_path(), list->entries().indexOf(entry), entry});
        entry->moveToTrash();
    }
}

// What has lost its group comes back below the heading.
void SmartFolderRemoval::undo()
{
    IVSpotlightController &controller = IVSpotlightController::shared();
    for (const Removed &removed : m_removed | std::views::reverse) {
        SmartFolderList *list = controller.listAt(removed.list);
        (list ? *list : controller.searches()).bringBack(removed.entry, int(removed.index));
    }
}
