#include "waitInBackground.h"

#include <atomic>
#include <future>

#include <QApplication>
#include <QEventLoop>
#include <QScopeGuard>
#include <QTimer>

#include "DiskQueues.h"
#include "IVEditingObject.h"
#include "IVUndoManager.h"
#include "alert.h"
#include "disksAnswer.h"
#include "onMainThread.h"
#include "text.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds patience = 5s;

// Also returns when a signal ends the program. False when a disk is silent.
bool waitWhileDisksAnswer(const std::future<void> &end, const std::vector<fs::path> &files)
{
    const auto isDone = [&] { return end.wait_for(0ms) == std::future_status::ready; };
    DiskQueues questions(patience);
    bool isSilent = false;
    QEventLoop loop;
    QTimer look, ask;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if (isDone())
            loop.quit();
    });
    QObject::connect(&ask, &QTimer::timeout, &loop, [&] {
        isSilent = questions.isSilent(allDisks);
        if (isSilent)
            loop.quit();
        else
            askDisks(questions, files);
    });
    look.start(20ms);
    ask.start(patience + 100ms);
    askDisks(questions, files);
    const IVUndoManager::Pause pause(IVUndoManager::sharedUndoManager());
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    QGuiApplication::restoreOverrideCursor();
    return !isSilent || isDone();
}

} // namespace

bool waitInBackground(
    const std::vector<fs::path> &files, std::function<void()> work, std::function<void()> rest)
{
    // Of the work and the wait for it, the one that ends second sees to the rest.
    const auto isOver = std::make_shared<std::atomic<bool>>(false);
    std::future<void> end = std::async(std::launch::async, [=] {
        const auto last = qScopeGuard([&] {
            if (isOver->exchange(true))
                onMainThread(rest);
        });
        work();
    });
    const bool hasAnswered =
        end.wait_for(100ms) == std::future_status::ready || waitWhileDisksAnswer(end, files);
    if (isOver->exchange(true)) {
        end.get();
        rest();
        return true;
    }
    IVUndoManager::sharedUndoManager().keepUntilDone(std::move(end));
    if (!hasAnswered)
        alert(QApplication::activeWindow(), text("The operation couldn't be completed."),
            IVEditingObject::reasonOfSilence());
    return false;
}
