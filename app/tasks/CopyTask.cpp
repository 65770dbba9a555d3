#include "CopyTask.h"

#include <algorithm>

#include "IVEditingManager.h"
#include "files.h"
#include "freeNames.h"
#include "text.h"

namespace fs = std::filesystem;
using Answer = NameClashes::Answer;

namespace {

const FileTask::Texts copying{
    .waiting = "Waiting for copy...",
    .completed = "Copy completed",
    .failed = "Copy failed",
    .one = "\"%1\" successfully copied to %2",
    .several = "%1 files successfully copied to %2",
};
const FileTask::Texts moving{
    .waiting = "Waiting for copy...",
    .completed = "Move completed",
    .failed = "Move failed",
    .one = "\"%1\" successfully moved to %2",
    .several = "%1 files successfully moved to %2",
};

const char *const copyQuestion =
    "An item named “%1” already exists in this location. Do you want to replace the "
    "original or rename the copy?";
const char *const moveQuestion = "An item named “%1” already exists in this location. Do you want to "
                                 "automatically rename the one you’re moving?";

fs::path freePath(const fs::path &path)
{
    const fs::path free = checkForAvailablePath(path);
    if (free.empty())
        throw fs::filesystem_error("No free name", path, make_error_code(std::errc::file_exists));
    return free;
}

// A slash at the end would leave no name.
fs::path withName(const fs::path &path)
{
    return path.has_filename() ? path : path.parent_path();
}

std::vector<fs::path> withNames(std::vector<fs::path> paths)
{
    std::ranges::transform(paths, paths.begin(), withName);
    return paths;
}

} // namespace

CopyTask::CopyTask(Kind kind, const std::vector<fs::path> &items, const fs::path &folder)
    : FileTask(kind == Kind::Copy ? copying : moving, items.size(), QString::fromStdString(withName(folder)))
    , m_kind(kind)
    , m_items(withNames(items))
    , m_folder(withName(folder))
    , m_clashes(kind == Kind::Copy ? copyQuestion : moveQuestion, kind == Kind::Copy, items.size() > 1)
{
}

QString CopyTask::nameOf(size_t item) const
{
    return QString::fromStdString(m_items[item].filename());
}

QString CopyTask::statusOf(size_t item) const
{
    const size_t left = m_items.size() - item;
    const char *copy = left == 1 ? "Copying %1 item to “%2”..." : "Copying %1 items to “%2”...";
    const char *move = left == 1 ? "Moving %1 item to “%2”..." : "Moving %1 items to “%2”...";
    return text(m_kind == Kind::Copy ? copy : move,
        {QString::number(left), QString::fromStdString(m_folder.filename())});
}

CopyTask::Outcome CopyTask::process(size_t item, const std::stop_token &stop)
{
    const fs::path &from = m_items[item];
    fs::path to = m_folder / from.filename();
    Answer answer = Answer::Replace;
    if (fs::equivalent(from.parent_path(), m_folder)) {
        if (m_kind == Kind::Move)
            return Outcome::Skipped; // it is there
        answer = Answer::Rename;
    } else if (isTaken(to)) {
        answer = m_clashes.ask(nameOf(item), stop);
    }
    if (answer == Answer::Skip)
        return Outcome::Skipped;
    if (answer == Answer::Stop)
        return Outcome::Stopped;
    if (answer == Answer::Rename)
        to = freePath(to);
    if (files::areNested(from, to))
        throw std::runtime_error(text("One of the two folders is in the other.").toStdString());
    place(item, to, stop);
    m_placed.push_back({from, to});
    return Outcome::Done;
}

void CopyTask::place(size_t item, const fs::path &to, const std::stop_token &stop)
{
    const fs::path &from = m_items[item];
    const KXFSRef old = KXFSRef::fsRefForPath(to);
    const files::Options options{old ? files::Existing::Replace : files::Existing::Keep, stop,
        [=, this](double part) { setProgress(item, part); }};
    // Edits that still wait would miss the copy, or reach the file that takes the place of theirs.
    IVEditingManager &edits = IVEditingManager::defaultEditingManager();
    edits.saveChanges();
    if (m_kind == Kind::Move) {
        files::move(from, to, options);
        KXFSRef::moved(from, to);
        return;
    }
    files::copy(from, to, options);
    // Other pictures are no new versions of the old ones, and have edits of their own.
    if (fs::is_directory(to)) {
        KXFSRef::removed(to);
    } else if (old) {
        edits.discardEdits(old);
        KXFSRef::replaced(to);
    }
}
