#include "disksAnswer.h"

#include <set>
#include <sys/vfs.h>

#include <QEventLoop>
#include <QGuiApplication>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include "ActionRouter.h"
#include "DiskQueues.h"
#include "IVEditingObject.h"
#include "IVUndoManager.h"
#include "alert.h"
#include "text.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

void drawUntil(const std::function<bool()> &isOver)
{
    QEventLoop loop;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        if (isOver())
            loop.quit();
    });
    look.start(20ms);
    const IVUndoManager::Pause pause(IVUndoManager::sharedUndoManager());
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    QGuiApplication::restoreOverrideCursor();
    // Who presses Delete again while the first one waits hasn't seen what is selected next.
    if (ActionRouter *router = ActionRouter::sharedRouter())
        router->dropWaitingKeys("moveToTrash");
}

void askDisks(DiskQueues &questions, const std::vector<fs::path> &files)
{
    std::set<fs::path> folders;
    for (const fs::path &file : files)
        folders.insert(file.parent_path());
    for (const fs::path &folder : folders) {
        questions.addOperation(allDisks, [folder](const std::stop_token &) {
            struct statfs volume; // unlike a file's status, no cache has it
            statfs(folder.c_str(), &volume);
        });
    }
}

bool disksAnswer(const std::vector<fs::path> &files, QWidget *window)
{
    const QPointer parent(window);
    DiskQueues questions;
    askDisks(questions, files);
    RAOperationQueue &answers = questions.queueOf(allDisks);
    if (answers.waitUntilDone(100ms))
        return true;
    drawUntil([&] { return answers.waitUntilDone(0ms) || questions.isSilent(allDisks); });
    if (questions.waitUntilDone(allDisks))
        return true;
    alert(parent, text("The operation couldn't be completed."), IVEditingObject::reasonOfSilence());
    return false;
}
