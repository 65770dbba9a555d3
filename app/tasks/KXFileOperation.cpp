#include "KXFileOperation.h"

#include <QApplication>

#include "FileActivityWindow.h"
#include "alert.h"
#include "onMainThread.h"
#include "text.h"

KXFileOperation::KXFileOperation(std::chrono::milliseconds patience)
{
    m_patience.setInterval(patience);
    connect(&m_patience, &QTimer::timeout, this, &KXFileOperation::letOthersPass);
}

KXFileOperation::~KXFileOperation()
{
    m_queue.cancelAllOperations();
    // A task may be waiting for the main thread.
    while (!m_queue.waitUntilDone(std::chrono::milliseconds(10)))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    delete m_window;
}

void KXFileOperation::addFileOperation(const TaskPtr &task)
{
    const std::stop_source stop = m_queue.addOperation([this, task](const std::stop_token &stop) {
        task->run(stop);
        onMainThread(this, [this, task] { end(task); });
    });
    m_tasks.append({task, stop, std::make_shared<QEventLoopLocker>()});
    if (!m_patience.isActive())
        m_patience.start();
    Q_EMIT tasksChanged();
}

QList<KXFileOperation::TaskPtr> KXFileOperation::tasks() const
{
    QList<TaskPtr> tasks;
    for (const Entry &entry : m_tasks)
        tasks.append(entry.task);
    return tasks;
}

void KXFileOperation::end(TaskPtr task)
{
    m_tasks.removeIf([&](const Entry &entry) { return entry.task == task; });
    if (m_tasks.isEmpty()) {
        m_patience.stop();
        m_queue.setMaxConcurrentOperationCount(m_tasksAtOnce = 1);
    }
    Q_EMIT tasksChanged();
    if (task->ended)
        task->ended();
}

void KXFileOperation::letOthersPass()
{
    double done = 0;
    for (const Entry &entry : std::as_const(m_tasks))
        done += entry.task->progress().done;
    const bool isMoving = std::exchange(m_doneBefore, done) != done;
    const bool waitsForUser = QApplication::activeModalWidget();
    if (!isMoving && !waitsForUser && m_queue.operationCount() > 0)
        m_queue.setMaxConcurrentOperationCount(++m_tasksAtOnce);
}

void KXFileOperation::stopTask(const TaskPtr &task)
{
    for (const Entry &entry : QList(m_tasks)) {
        if (entry.task == task && m_queue.cancelOperation(entry.stop))
            end(task);
    }
}

bool KXFileOperation::canStopAllTasks(QWidget *window)
{
    return m_tasks.isEmpty()
        || alert(window, text("Files are still being copied, moved, saved or sent."),
               text("If you go on, what isn't finished stays where it is now."),
               {text("Proceed Anyway"), text("Cancel")})
        == 0;
}

void KXFileOperation::showWindow()
{
    if (!m_window)
        m_window = new FileActivityWindow(*this);
    m_window->show();
    m_window->raise();
    m_window->activateWindow();
}
