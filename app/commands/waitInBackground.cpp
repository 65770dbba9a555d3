#include "waitInBackground.h"

#include <atomic>

#include <QApplication>
#include <QDeadlineTimer>
#include <QScopeGuard>

#include "DiskQueues.h"
#include "IVEditingObject.h"
#include "alert.h"
#include "disksAnswer.h"
#include "onMainThread.h"
#include "text.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

constexpr int theWork = allDisks + 1; // among the queues, beside the questions

// False when a disk is silent.
bool waitWhileDisksAnswer(DiskQueues &queues, const std::vector<fs::path> &files)
{
    const auto isDone = [&] { return queues.queueOf(theWork).waitUntilDone(0ms); };
    bool isSilent = false;
    QDeadlineTimer asking(0);
    drawUntil([&] {
        isSilent = queues.isSilent(allDisks);
        if (!isSilent && asking.hasExpired()) {
            askDisks(queues, files);
            asking.setRemainingTime(DiskQueues::usualPatience + 100ms);
        }
        return isSilent || isDone();
    });
    return isDone() || (!isSilent && queues.waitUntilDone(theWork));
}

} // namespace

bool waitInBackground(
    const std::vector<fs::path> &files, std::function<void()> work, std::function<void()> rest)
{
    // Of the work and the wait for it, the one that ends second sees to the rest.
    const auto isOver = std::make_shared<std::atomic<bool>>(false);
    DiskQueues queues;
    queues.addOperation(theWork, [=](std::stop_token) {
        const auto last = qScopeGuard([&] {
            if (isOver->exchange(true))
                onMainThread(rest);
        });
        work();
    });
    const bool hasAnswered =
        queues.queueOf(theWork).waitUntilDone(100ms) || waitWhileDisksAnswer(queues, files);
    const bool isDone = isOver->exchange(true);
    if (isDone)
        rest();
    else if (!hasAnswered)
        alert(QApplication::activeWindow(), text("The operation couldn't be completed."),
            IVEditingObject::reasonOfSilence());
    return isDone;
}
