#include "fileCommands.h"

#include <QUndoCommand>

#include "CopyTask.h"
#include "IVUndoManager.h"
#include "KXFileOperation.h"
#include "Notifier.h"
#include "Trash.h"
#include "failuresOf.h"
#include "text.h"

namespace fs = std::filesystem;
using fileCommands::Paths;
using Kind = CopyTask::Kind;

namespace {

// Both are followed wherever they go.
struct PlacedItem {
    KXFSRef item;
    KXFSRef oldFolder;
};

// Somebody may work with a copy already.
void trashCopies(const std::vector<PlacedItem> &copies)
{
    const auto nameOf = [](const PlacedItem &copy) { return copy.item.name(); };
    const QString failures = failuresOf(copies, nameOf, [](const PlacedItem &copy) {
        if (copy.item.isValid())
            Trash::moveToTrash(copy.item.path());
    });
    if (!failures.isEmpty())
        Notifier::warn(text("Some copies are still there."), failures);
}

void moveBack(const std::vector<PlacedItem> &items)
{
    std::map<fs::path, Paths> itemsOfFolders;
    for (const PlacedItem &item : items)
        itemsOfFolders[item.oldFolder.path()].push_back(item.item.path());
    for (const auto &[folder, paths] : itemsOfFolders)
        KXFileOperation::sharedFileOperation().addFileOperation(
            std::make_shared<CopyTask>(Kind::Move, paths, folder));
}

class PlaceStep : public QUndoCommand {
public:
    PlaceStep(Kind kind, const std::vector<CopyTask::Placed> &placed)
        : QUndoCommand(kind == Kind::Copy ? ::text("Copy") : ::text("Move"))
        , m_kind(kind)
    {
        for (const auto &[from, to] : placed)
            m_items.push_back({KXFSRef::fsRefForPath(to), KXFSRef::fsRefForPath(from.parent_path())});
    }

    void undo() override
    {
        if (m_kind == Kind::Copy)
            trashCopies(m_items);
        else
            moveBack(m_items);
        setObsolete(true); // by the time of a redo, other files may have the names
    }

private:
    const Kind m_kind;
    std::vector<PlacedItem> m_items;
};

void place(Kind kind, const Paths &files, const fs::path &folder, const std::function<void()> &ended = {})
{
    if (files.empty() || folder.empty())
        return;
    const auto task = std::make_shared<CopyTask>(kind, files, folder);
    task->ended = [kind, ended, task = task.get()] {
        if (!task->placed().empty())
            IVUndoManager::sharedUndoManager().undoManager().push(new PlaceStep(kind, task->placed()));
        if (ended)
            ended();
    };
    KXFileOperation::sharedFileOperation().addFileOperation(task);
}

} // namespace

void fileCommands::copyInto(const Paths &files, const fs::path &folder)
{
    place(Kind::Copy, files, folder);
}

void fileCommands::moveInto(const Paths &files, const fs::path &folder, const std::function<void()> &ended)
{
    place(Kind::Move, files, folder, ended);
}
