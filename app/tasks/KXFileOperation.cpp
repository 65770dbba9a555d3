#include "KXFileOperation.h"

#include <algorithm>
#include <ranges>

#include <QApplication>

#include "FileActivityWindow.h"
#include "alert.h"
#include "lookAtFiles.h"
#include "onMainThread.h"
#include "text.h"

KXFileOperation::KXFileOperation(std::chrono::milliseconds patience)
{
    m_patience.setInterval(patience);
    connect(&m_patience, &QTimer::timeout, this, &KXFileOperation::letOthersPass);
}

KXFileOperation::~KXFileOperation()
{
    m_tasksAtOnce = 0; // what waits never begins
    m_queue.cancelAllOperations();
    // A task may be waiting for the main thread.
    while (!m_queue.waitUntilDone(std::chrono::milliseconds(10)))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    delete m_window;
}

void KXFileOperation::addFileOperation(const TaskPtr &task)
{
    whyToWait(*task);
    // The newest begins first, so those that wait may have to let it pass. Who follows nobody can be followed
    // without a ring.
    for (const Entry &entry : std::as_const(m_tasks)) {
        if (!entry.stop && !task->followsAny() && entry.task->disturbs(*task))
            entry.task->follow(task);
    }
    m_tasks.append({task, {}, std::make_shared<QEventLoopLocker>()});
    if (!m_patience.isActive())
        m_patience.start();
    beginTasks();
    Q_EMIT tasksChanged();
}

QString KXFileOperation::whyNeeded(const std::filesystem::path &file) const
{
    if (m_tasks.isEmpty())
        return {};
    lookAtFiles({file});
    const auto entry =
        std::ranges::find_if(m_tasks, [&](const Entry &entry) { return entry.task->needs(file); });
    return entry == m_tasks.end() ? QString() : entry->task->underWay();
}

QString KXFileOperation::whyToWait(FileTask &task) const
{
    task.lookAtFiles();
    for (const Entry &entry : m_tasks) {
        if (task.disturbs(*entry.task))
            task.follow(entry.task);
    }
    const TaskPtr before = taskBefore(task);
    return before
        ? text("%1 This begins afterwards, and leaves out what wasn't finished.", {before->underWay()})
        : QString();
}

KXFileOperation::TaskPtr KXFileOperation::taskBefore(const FileTask &task) const
{
    const auto entry =
        std::ranges::find_if(m_tasks, [&](const Entry &entry) { return task.follows(*entry.task); });
    return entry == m_tasks.end() ? nullptr : entry->task;
}

void KXFileOperation::beginTasks()
{
    auto running = std::ranges::count_if(m_tasks, [](const Entry &entry) { return entry.stop.has_value(); });
    for (Entry &entry : m_tasks | std::views::reverse) {
        if (entry.stop)
            continue;
        const TaskPtr before = taskBefore(*entry.task);
        if (before || running >= m_tasksAtOnce) {
            entry.task->showWaiting(before ? before->underWay() : QString());
            continue;
        }
        ++running;
        entry.stop = m_queue.addOperation([this, task = entry.task](const std::stop_token &stop) {
            task->run(stop);
            onMainThread(this, [this, task] { end(task); });
        });
    }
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
        m_queue.setMaxConcurrentOperationCount(m_tasksAtOnce = std::min(m_tasksAtOnce, 1));
    }
    beginTasks();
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
    const bool canAnyPass = std::ranges::any_of(
        m_tasks, [this](const Entry &entry) { return !entry.stop && !taskBefore(*entry.task); });
    if (isMoving || waitsForUser || !canAnyPass)
        return;
    m_queue.setMaxConcurrentOperationCount(++m_tasksAtOnce);
    beginTasks();
}

void KXFileOperation::stopTask(const TaskPtr &task)
{
    for (const Entry &entry : QList(m_tasks)) {
        if (entry.task == task && (!entry.stop || m_queue.cancelOperation(*entry.stop)))
            end(task);
    }
}

bool KXFileOperation::canStopAllTasks(QWidget *window)
{
    if (m_tasks.isEmpty())
        return true;
    QStringList lines;
    for (const Entry &entry : std::as_const(m_tasks))
        lines.append(entry.task->progress().status);
    constexpr qsizetype mostLines = 4;
    if (lines.size() > mostLines)
        lines = lines.first(mostLines - 1) + QStringList("…");
    lines.append(text("If you go on, what isn't finished is left out."));
    return alert(window, text("Vosk is still busy."), lines.join('\n'),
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
