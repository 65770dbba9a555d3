#include "FileTask.h"

#include "Notifier.h"
#include "failureReason.h"
#include "onMainThread.h"
#include "text.h"

namespace {

// A report is read at a glance.
constexpr qsizetype namesShown = 3;

QString listed(const QStringList &names)
{
    const QString shown = QStringList(names.first(std::min(names.size(), namesShown))).join(", ");
    const qsizetype more = names.size() - namesShown;
    return more > 0 ? text("%1 and %2 more", {shown, QString::number(more)}) : shown;
}

} // namespace

FileTask::FileTask(const Texts &texts, const std::filesystem::path &destination, size_t numberOfItems)
    : m_texts(texts)
    , m_destination(destination)
    , m_numberOfItems(numberOfItems)
    , m_progress{text("Waiting for copy..."), 0}
{
}

FileTask::Progress FileTask::progress() const
{
    std::lock_guard lock(m_mutex);
    return m_progress;
}

void FileTask::setProgress(size_t item, double part)
{
    std::lock_guard lock(m_mutex);
    const size_t left = m_numberOfItems - item;
    m_progress.status = text(left == 1 ? m_texts.lastStatus : m_texts.status,
        {QString::number(left), QString::fromStdString(m_destination.filename())});
    m_progress.done = (double(item) + part) / double(m_numberOfItems);
}

void FileTask::run(const std::stop_token &stop)
{
    for (size_t item = 0; item < m_numberOfItems && !stop.stop_requested(); ++item) {
        setProgress(item, 0);
        if (!processSafely(item, stop))
            break;
    }
    report();
}

// False to end the task.
bool FileTask::processSafely(size_t item, const std::stop_token &stop)
{
    try {
        const Outcome outcome = process(item, stop);
        if (outcome == Outcome::Done)
            m_done.append(nameOf(item));
        return outcome != Outcome::Stopped;
    } catch (const std::exception &error) {
        if (stop.stop_requested())
            return false;
        m_failed[failureReason(error)].append(nameOf(item));
        return true;
    }
}

void FileTask::report() const
{
    const QString folder = QString::fromStdString(m_destination);
    QString done;
    if (m_done.size() == 1)
        done = text(m_texts.one, {m_done.first(), folder});
    else if (!m_done.isEmpty())
        done = text(m_texts.several, {QString::number(m_done.size()), folder});

    if (!m_failed.empty()) {
        const QString all = (failures() + '\n' + done).trimmed();
        onMainThread([title = text(m_texts.failed), all] { Notifier::warn(title, all); });
    } else if (!done.isEmpty()) {
        onMainThread([title = text(m_texts.completed), done] { Notifier::notify(title, done); });
    }
}

QString FileTask::failures() const
{
    QStringList lines;
    for (const auto &[reason, names] : m_failed)
        lines.append(text("%1: %2", {listed(names), reason}));
    return lines.join('\n');
}
