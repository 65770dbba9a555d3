#include "fileCommands.h"

#include <QUndoCommand>

#include "CopyTask.h"
#include "KXFileOperation.h"
#include "TaskStep.h"
#include "TransferTask.h"
#include "freeNames.h"
#include "restoreFromTrash.h"
#include "text.h"

namespace fs = std::filesystem;
using fileCommands::Paths;
using Kind = CopyTask::Kind;

namespace {

using PlacedItems = std::vector<CopyTask::Placed>;

QString nameOf(Kind kind)
{
    return text(kind == Kind::Copy ? "Copy" : "Move");
}

// Somebody may work with a copy already, so it goes to the trash. What it replaced follows in its place.
void takeBackCopies(const PlacedItems &copies)
{
    FileTransfer::Replaced replaced;
    std::vector<TransferStep> steps;
    for (const CopyTask::Placed &copy : copies) {
        replaced.insert(replaced.end(), copy.replaced.begin(), copy.replaced.end());
        const fs::path path = copy.item.file().path();
        steps.push_back({copy.item.file().name(), path, [=, item = copy.item](FileTransfer &transfer) {
                             if (isTaken(path) && !Trash::contains(path))
                                 transfer.trash(item.group(transfer).item);
                         }});
    }
    transferInBackground(
        text("Some copies are still there."), std::move(steps), [replaced] { restoreFromTrash(replaced); });
}

void moveBack(const PlacedItems &items, const std::function<void()> &ended)
{
    std::map<KXFSRef, PlacedItems> byFolder;
    for (const CopyTask::Placed &item : items)
        byFolder[item.oldFolder].push_back(item);
    for (const auto &[folder, moved] : byFolder) {
        const auto task = std::make_shared<CopyTask>(moved);
        task->ended = ended;
        KXFileOperation::sharedFileOperation().addFileOperation(task);
    }
}

class PlaceStep : public QUndoCommand {
public:
    PlaceStep(Kind kind, const PlacedItems &items, const std::function<void()> &undone)
        : m_kind(kind)
        , m_items(items)
        , m_undone(undone)
    {
    }

    void undo() override
    {
        if (m_kind == Kind::Copy)
            takeBackCopies(m_items);
        else
            moveBack(m_items, m_undone);
        setObsolete(true); // by the time of a redo, other files may have the names
    }

private:
    const Kind m_kind;
    const PlacedItems m_items;
    const std::function<void()> m_undone;
};

void place(Kind kind, const Paths &files, const fs::path &folder, const std::function<void()> &ended = {},
    const std::function<void()> &undone = {})
{
    if (files.empty() || folder.empty())
        return;
    const auto task = std::make_shared<CopyTask>(kind, files, folder);
    task->ended = ended;
    TaskStep::add(nameOf(kind), task, [=, task = task.get()]() -> std::unique_ptr<QUndoCommand> {
        if (task->placed().empty())
            return nullptr;
        return std::make_unique<PlaceStep>(kind, task->placed(), undone);
    });
    KXFileOperation::sharedFileOperation().addFileOperation(task);
}

} // namespace

void fileCommands::copyInto(const Paths &files, const fs::path &folder)
{
    place(Kind::Copy, files, folder);
}

void fileCommands::moveInto(const Paths &files, const fs::path &folder, const std::function<void()> &ended,
    const std::function<void()> &undone)
{
    place(Kind::Move, files, folder, ended, undone);
}
