#include "fileCommands.h"

#include <QUndoCommand>

#include "CopyTask.h"
#include "IVUndoManager.h"
#include "KXFileOperation.h"
#include "Notifier.h"
#include "failuresOf.h"
#include "restoreFromTrash.h"
#include "text.h"
#include "waitInBackground.h"

namespace fs = std::filesystem;
using fileCommands::Paths;
using Kind = CopyTask::Kind;

namespace {

// Both are followed wherever they go.
struct PlacedItem {
    KXFSRef item;
    KXFSRef oldFolder;
    fs::path oldName;
};

// Somebody may work with a copy already.
void trashCopies(const std::vector<PlacedItem> &copies)
{
    const auto nameOf = [](const PlacedItem &copy) { return copy.item.name(); };
    QString failures;
    waitInBackground([&] {
        FileTransfer transfer;
        failures = failuresOf(copies, nameOf, [&](const PlacedItem &copy) {
            if (copy.item.isValid() && !Trash::contains(copy.item.path()))
                transfer.trash(copy.item.path());
        });
    });
    if (!failures.isEmpty())
        Notifier::warn(text("Some copies are still there."), failures);
}

void moveBack(const std::vector<PlacedItem> &items)
{
    struct Way {
        Paths items;
        Paths names;
    };
    std::map<fs::path, Way> ways; // by the folder that they lead to
    for (const PlacedItem &item : items) {
        Way &way = ways[item.oldFolder.path()];
        way.items.push_back(item.item.path());
        way.names.push_back(item.oldName);
    }
    for (const auto &[folder, way] : ways)
        KXFileOperation::sharedFileOperation().addFileOperation(
            std::make_shared<CopyTask>(Kind::Move, way.items, folder, way.names));
}

class PlaceStep : public QUndoCommand {
public:
    PlaceStep(Kind kind, const std::vector<CopyTask::Placed> &placed)
        : QUndoCommand(kind == Kind::Copy ? ::text("Copy") : ::text("Move"))
        , m_kind(kind)
    {
        for (const auto &[from, to, replaced] : placed) {
            m_items.push_back(
                {KXFSRef::fsRefForPath(to), KXFSRef::fsRefForPath(from.parent_path()), from.filename()});
            m_replaced.insert(m_replaced.end(), replaced.begin(), replaced.end());
        }
    }

    void undo() override
    {
        if (m_kind == Kind::Copy)
            trashCopies(m_items);
        else
            moveBack(m_items);
        restoreFromTrash(m_replaced);
        setObsolete(true); // by the time of a redo, other files may have the names
    }

private:
    const Kind m_kind;
    std::vector<PlacedItem> m_items;
    FileTransfer::Replaced m_replaced;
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
