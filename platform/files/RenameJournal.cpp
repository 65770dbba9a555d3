#include "RenameJournal.h"

#include <algorithm>

#include <QDataStream>
#include <QIODevice>

#include "Trash.h"
#include "freeNames.h"
#include "openFiles.h"
#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

using JournalStep = RenameJournal::Step;
using JournalSteps = RenameJournal::Steps;

fs::path journalsFolder()
{
    return programFolders::data() / "journals";
}

// Hidden names are ours alone. There is a driver for memory cards that changes a file's time with its name.
bool isAt(const FileState &file, const fs::path &path)
{
    return isHiddenSibling(path) ? FileState::read(path).has_value() : file.isAt(path);
}

// Where others may write, a link may lead to another file by now.
void remove(const JournalStep &step)
{
    const OpenFolder folder(step.from.parent_path());
    const fs::path item = folder / step.from.filename();
    if (isTaken(item) && !isAt(step.file, item))
        refuseStranger(step.from);
    fs::remove_all(item);
}

void take(const JournalStep &step)
{
    if (step.to.empty())
        remove(step);
    else if (Trash::isInTrash(step.to))
        Trash::take(step.from, step.to);
    else
        renameToFree(step.from, step.to);
}

// Where none of the files is, neither is their disk.
bool isAnyThere(const JournalSteps &steps)
{
    return std::ranges::any_of(steps,
        [](const JournalStep &step) { return isAt(step.file, step.from) || isAt(step.file, step.to); });
}

// False when that has to be tried again.
bool takeBack(const JournalSteps &steps, size_t count)
{
    bool isPossible = true;
    while (count-- > 0) {
        const auto &[from, to, file] = steps[count];
        try {
            if (isAt(file, to))
                renameToFree(to, checkForAvailablePath(from));
        } catch (const fs::filesystem_error &) {
            isPossible = false;
        }
    }
    return isPossible && isAnyThere(steps);
}

// ---- What was left

bool wasBegun(const JournalSteps &steps)
{
    if (steps.front().to.empty())
        return !isTaken(steps.front().from);
    return std::ranges::any_of(steps, [](const JournalStep &step) { return isAt(step.file, step.to); });
}

bool haveAllArrived(const JournalSteps &steps)
{
    return std::ranges::all_of(steps, [](const JournalStep &step) {
        return step.to.empty() || isHiddenSibling(step.to) || isAt(step.file, step.to);
    });
}

// What stands at a step's place now may be a stranger. On a memory card it may even look the same, so the new
// place is asked first. False when neither way is open.
bool finish(const JournalSteps &steps)
{
    for (size_t done = 0; done < steps.size(); ++done) {
        const JournalStep &step = steps[done];
        if (isAt(step.file, step.to) || !isAt(step.file, step.from))
            continue;
        // The old picture goes only when the new one stands.
        if (step.to.empty() && !haveAllArrived(steps))
            return takeBack(steps, done);
        try {
            take(step);
        } catch (const fs::filesystem_error &) {
            return !step.to.empty() && takeBack(steps, done);
        }
    }
    return true;
}

bool finishJournal(const QByteArray &bytes)
{
    QDataStream stream(bytes);
    bool isTakenBack = false;
    quint32 count = 0;
    JournalSteps steps;
    for (stream >> isTakenBack >> count; count > 0 && stream.status() == QDataStream::Ok; --count) {
        QByteArray from, to;
        FileState file;
        stream >> from >> to >> file;
        steps.push_back({from.toStdString(), to.toStdString(), file});
    }
    if (stream.status() != QDataStream::Ok || steps.empty())
        return true;
    if (!isAnyThere(steps))
        return false;
    return isTakenBack ? takeBack(steps, steps.size()) : !wasBegun(steps) || finish(steps);
}

} // namespace

void RenameJournal::run(const Steps &steps, const Taken &taken)
{
    if (steps.size() > 1)
        note(steps);
    for (size_t done = 0; done < steps.size(); ++done) {
        try {
            take(steps[done]);
        } catch (const fs::filesystem_error &) {
            giveUp(steps, done);
            throw;
        }
        if (taken)
            taken(steps[done]);
    }
    note({});
}

void RenameJournal::giveUp(const Steps &steps, size_t done)
{
    const bool isDeleting = steps[done].to.empty();
    if (done == 0 || (!isDeleting && takeBack(steps, done)))
        return note({});
    if (!isDeleting)
        note({steps.begin(), steps.begin() + ptrdiff_t(done)}, true);
    m_note.leave();
}

void RenameJournal::note(const Steps &steps, bool isTakenBack)
{
    if (!m_note.isOpen()) {
        if (steps.empty())
            return;
        m_note = WorkNote::inFolder(journalsFolder());
    }
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << isTakenBack << quint32(steps.size());
    for (const auto &[from, to, file] : steps)
        stream << QByteArray::fromStdString(from) << QByteArray::fromStdString(to) << file;
    m_note.write(bytes);
}

void RenameJournal::finishLeftovers()
{
    WorkNote::takeUpAll(
        journalsFolder(), [](const WorkNote &, const QByteArray &text) { return finishJournal(text); });
}
