#include "ArrivalStep.h"

#include <utility>

#include "KXFileOperation.h"
#include "TransferTask.h"
#include "Trash.h"
#include "restoreFromTrash.h"
#include "text.h"

ArrivedFile ArrivedFile::newcomer(const MovedItem &item, FileTransfer::Replaced replaced)
{
    const auto trash = [item](FileTransfer &transfer, Moment) {
        if (!Trash::contains(item.file().path()))
            transfer.trash(item.group(transfer));
    };
    return {item.file(), trash, std::move(replaced)};
}

ArrivalStep::ArrivalStep(
    const QString &name, std::vector<ArrivedFile> files, Pace pace, std::function<void()> undone)
    : QUndoCommand(name)
    , m_files(std::move(files))
    , m_pace(pace)
    , m_undone(std::move(undone))
{
}

void ArrivalStep::undo()
{
    FileTransfer::Replaced replaced;
    std::vector<TransferStep> steps;
    for (const ArrivedFile &file : m_files) {
        replaced.insert(replaced.end(), file.replaced.begin(), file.replaced.end());
        steps.push_back({file.file.name(), file.file.path(),
            std::bind(file.takeBack, std::placeholders::_1, std::chrono::steady_clock::now())});
    }
    const auto task = std::make_shared<TransferTask>(
        TransferTask::Kind::Moves, ::text("Some copies can't be moved to the Trash."), std::move(steps));
    task->ended = [replaced, undone = m_undone] {
        if (!replaced.empty())
            restoreFromTrash(replaced);
        if (undone)
            undone();
    };
    if (m_pace == Pace::Brief)
        TransferTask::carryOut(task);
    else
        KXFileOperation::sharedFileOperation().addFileOperation(task);
    setObsolete(true); // by the time of a redo, other files may have the names
}
