#include "TransferTask.h"

#include "KXFileOperation.h"
#include "waitInBackground.h"

namespace {

constexpr size_t mostAwaited = 200; // which takes a moment; more are worth a way to stop

} // namespace

TransferTask::TransferTask(Kind kind, const QString &failureTitle, std::vector<TransferStep> steps)
    : FileTask(textsOf(kind, failureTitle), steps.size())
    , m_kind(kind)
    , m_steps(std::move(steps))
{
}

FileTask::Texts TransferTask::textsOf(Kind kind, const QString &failureTitle)
{
    switch (kind) {
    case Kind::Moves:
        return {.waiting = "Waiting to move…",
            .status = "Moving “%1” (%2 of %3)…",
            .failed = failureTitle,
            .underWay = "Files are still being moved."};
    case Kind::Trashes:
        return {.waiting = "Waiting to move to the Trash…",
            .status = "Moving “%1” to the Trash (%2 of %3)…",
            .failed = failureTitle,
            .underWay = "Files are still being moved to the Trash."};
    case Kind::Removes:
        break;
    }
    return {.waiting = "Waiting to delete…",
        .status = "Deleting “%1” (%2 of %3)…",
        .failed = failureTitle,
        .underWay = "Files are still being deleted."};
}

FileTask::Outcome TransferTask::process(size_t item, const std::stop_token &)
{
    m_steps[item].take(*m_transfer);
    return Outcome::Done;
}

void TransferTask::carryOut(const std::shared_ptr<TransferTask> &task)
{
    KXFileOperation &operations = KXFileOperation::sharedFileOperation();
    if (task->m_steps.size() > mostAwaited || !operations.whyToWait(*task).isEmpty())
        return operations.addFileOperation(task);
    operations.forgetCompleted(); // it may be what this takes back
    Paths files;
    for (const TransferStep &step : task->m_steps)
        files.push_back(step.file);
    waitInBackground(
        files, [task] { task->run({}); },
        [task] {
            if (task->ended)
                task->ended();
        });
}

void transferInBackground(
    const QString &failureTitle, std::vector<TransferStep> steps, std::function<void()> rest)
{
    const auto task =
        std::make_shared<TransferTask>(TransferTask::Kind::Moves, failureTitle, std::move(steps));
    task->ended = std::move(rest);
    TransferTask::carryOut(task);
}
