#include "RenameJournal.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/file.h>

#include <QDataStream>
#include <QIODevice>
#include <QScopeGuard>

#include "fileContents.h"
#include "freeNames.h"
#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

using JournalStep = RenameJournal::Step;
using JournalSteps = RenameJournal::Steps;

// A journal is locked while its program lives, and holds the steps of the moment.
fs::path journalsFolder()
{
    return programFolders::data() / "journals";
}

QByteArray journalBytes(const JournalSteps &steps)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << quint32(steps.size());
    for (const auto &[from, to, file] : steps) {
        stream << QByteArray::fromStdString(from) << QByteArray::fromStdString(to) << quint64(file.inode)
               << qint64(file.birthTime) << quint64(file.size) << qint64(file.modificationTime);
    }
    return bytes;
}

JournalSteps journalSteps(const QByteArray &bytes)
{
    QDataStream stream(bytes);
    quint32 count = 0;
    JournalSteps steps;
    for (stream >> count; count > 0; --count) {
        QByteArray from, to;
        quint64 inode, size;
        qint64 birthTime, modificationTime;
        stream >> from >> to >> inode >> birthTime >> size >> modificationTime;
        if (stream.status() != QDataStream::Ok)
            return {};
        steps.push_back({from.toStdString(), to.toStdString(), {inode, birthTime, size, modificationTime}});
    }
    return steps;
}

// Hidden names are ours alone. There is a driver for memory cards that changes a file's time with its name.
bool isAt(const FileMark &file, const fs::path &path)
{
    return isHiddenSibling(path) ? isTaken(path) : file.isAt(path);
}

void takeBack(const JournalSteps &steps, size_t count)
{
    while (count-- > 0) {
        const JournalStep &step = steps[count];
        if (isAt(step.file, step.to))
            renameToFree(step.to, checkForAvailablePath(step.from));
    }
}

// What stands at a step's place now may be a stranger, once a program has ended in between. On a memory card
// it may even look the same, so the new place is asked first.
void takeSteps(const JournalSteps &steps, bool isLeftover)
{
    for (size_t done = 0; done < steps.size(); ++done) {
        const JournalStep &step = steps[done];
        if (isLeftover && (isAt(step.file, step.to) || !isAt(step.file, step.from)))
            continue;
        if (step.to.empty()) {
            fs::remove_all(step.from);
            continue;
        }
        try {
            renameToFree(step.from, step.to);
        } catch (const fs::filesystem_error &) {
            takeBack(steps, done);
            throw;
        }
    }
}

bool wasBegun(const JournalSteps &steps)
{
    if (!steps.empty() && steps.front().to.empty())
        return !isTaken(steps.front().from);
    return std::ranges::any_of(steps, [](const JournalStep &step) { return isAt(step.file, step.to); });
}

void finishJournal(const fs::path &journal)
{
    const FileDescriptor lock(open(journal.c_str(), O_RDONLY | O_CLOEXEC));
    if (flock(lock, LOCK_EX | LOCK_NB))
        return;
    const JournalSteps steps = journalSteps(fileContents(journal).value_or(QByteArray()));
    if (!steps.empty() && !fs::exists(steps.front().from.parent_path()))
        return; // the card may come back
    const auto once = qScopeGuard([&] { unlink(journal.c_str()); });
    if (wasBegun(steps))
        takeSteps(steps, true);
}

} // namespace

RenameJournal::~RenameJournal()
{
    if (m_file.isOpen())
        unlink(m_path.c_str());
}

void RenameJournal::run(const Steps &steps)
{
    if (steps.size() < 2)
        return takeSteps(steps, false);
    note(steps);
    const auto over = qScopeGuard([this] { note({}); });
    takeSteps(steps, false);
}

// Without a journal the steps are taken all the same: a full disk is a reason to move files.
void RenameJournal::note(const Steps &steps)
{
    if (!m_file.isOpen()) {
        std::error_code ignored;
        fs::create_directories(journalsFolder(), ignored);
        m_path = hiddenSibling(journalsFolder() / "journal");
        m_file = FileDescriptor(open(m_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
        flock(m_file, LOCK_EX);
    }
    const QByteArray bytes = journalBytes(steps);
    (void)!pwrite(m_file, bytes.data(), bytes.size(), 0);
}

void RenameJournal::finishLeftovers()
{
    std::error_code noJournals;
    for (const fs::directory_entry &journal : fs::directory_iterator(journalsFolder(), noJournals)) {
        try {
            finishJournal(journal);
        } catch (const fs::filesystem_error &error) {
            qWarning("%s", error.what());
        }
    }
}
