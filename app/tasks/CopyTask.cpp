#include "CopyTask.h"

#include <algorithm>

#include <QScopeGuard>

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
    .underWay = "Files are still being copied.",
};
const FileTask::Texts moving{
    .waiting = "Waiting for copy...",
    .completed = "Move completed",
    .failed = "Move failed",
    .one = "\"%1\" successfully moved to %2",
    .several = "%1 files successfully moved to %2",
    .underWay = "Files are still being moved.",
};

const char *const copyQuestion =
    "An item named “%1” already exists in this location. Do you want to replace the "
    "original or rename the copy?";
const char *const moveQuestion = "An item named “%1” already exists in this location. Do you want to "
                                 "automatically rename the one you’re moving?";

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

CopyTask::CopyTask(Kind kind, const Paths &items, const fs::path &folder, const Paths &names)
    : FileTask(kind == Kind::Copy ? copying : moving, items.size(), QString::fromStdString(withName(folder)))
    , m_kind(kind)
    , m_items(withNames(items))
    , m_names(names)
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

// File managers show companions as files like any other. One that went ahead would be an orphan there.
void CopyTask::begin(const std::stop_token &)
{
    m_companions = m_transfer->companionsAmong(m_items);
}

CopyTask::Outcome CopyTask::process(size_t item, const std::stop_token &stop)
{
    const fs::path &from = m_items[item];
    const fs::path to = m_folder / (m_names.empty() ? from.filename() : m_names[item]);
    if (m_companions.contains(from) || (m_kind == Kind::Move && to == from))
        return Outcome::Skipped;
    try {
        return place(item, to, Existing::Keep, stop);
    } catch (const fs::filesystem_error &error) {
        const auto clash =
            error.code() == std::errc::file_exists ? m_transfer->clashAt(to, from) : std::nullopt;
        if (!clash)
            throw;
        return settle(*clash, item, to, stop);
    }
}

CopyTask::Outcome CopyTask::settle(
    const FileTransfer::Clash &clash, size_t item, const fs::path &to, const std::stop_token &stop)
{
    const fs::path &from = m_items[item];
    const bool isCopy = m_kind == Kind::Copy;
    const bool isThere = to.filename() == from.filename() && fs::equivalent(from.parent_path(), m_folder);
    const bool hasTrash = isCopy && !isThere && m_transfer->hasTrash(m_folder);
    switch (!isThere ? m_clashes.ask(clash, hasTrash, stop) : isCopy ? Answer::Rename : Answer::Skip) {
    case Answer::Rename:
        return place(item, m_transfer->freePath(to, from), Existing::Keep, stop);
    case Answer::Replace:
        return place(item, to, hasTrash ? Existing::Trash : Existing::Delete, stop);
    case Answer::Skip:
        return Outcome::Skipped;
    case Answer::Stop:
        break;
    }
    return Outcome::Stopped;
}

CopyTask::Outcome CopyTask::place(
    size_t item, const fs::path &to, Existing existing, const std::stop_token &stop)
{
    const fs::path &from = m_items[item];
    const FileTransfer::Options options{existing, stop, [=, this](double part) { setProgress(item, part); }};
    auto replaced =
        m_kind == Kind::Copy ? m_transfer->copy(from, to, options) : m_transfer->move(from, to, options);
    setPlaced(item, to);
    m_placed.push_back({KXFSRef::fsRefForPath(to), KXFSRef::fsRefForPath(from.parent_path()), from.filename(),
        std::move(replaced)});
    return Outcome::Done;
}

void CopyTask::finish(const std::stop_token &)
{
    const auto end = qScopeGuard([this] { m_transfer.reset(); });
    m_transfer->flush();
}
