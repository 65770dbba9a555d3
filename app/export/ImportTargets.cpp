#include "ImportTargets.h"

#include "fileContents.h"

#include <QScopeGuard>

namespace fs = std::filesystem;

namespace {

// What can't be read is none, so that another one comes.
bool isCopy(const fs::path &file, const fs::path &original, const std::stop_token &stop)
{
    try {
        return isRegularFile(file) && ItemCopy(stop).haveSameBytes(original, file);
    } catch (const fs::filesystem_error &) {
        if (stop.stop_requested())
            throw;
        return false;
    }
}

} // namespace

std::optional<fs::path> ImportTargets::place(
    const UnfinishedItem &copy, const Path &file, const QDateTime &date, const std::stop_token &stop)
{
    const std::string shot = FileGroups::shotOf(file);
    if (const auto twin = twinOf(copy.path(), file, date, stop)) {
        m_shots.try_emplace(shot, *twin);
        return {};
    }
    const Path path = freePath(file, date);
    const uintmax_t size = fs::file_size(copy.path());
    fs::create_directories(path.parent_path());
    m_transfer->place(copy, path, FileTransfer::Existing::Keep);
    contentsOf(path.parent_path()).emplace(size, path);
    m_shots.try_emplace(shot, path);
    return path;
}

void ImportTargets::finish()
{
    const auto end = qScopeGuard([this] { m_transfer.reset(); });
    m_transfer->flush();
}

// ---- What is there already

std::optional<fs::path> ImportTargets::twinOf(
    const Path &copy, const Path &file, const QDateTime &date, const std::stop_token &stop)
{
    for (const Path &folder : foldersFor(file, date)) {
        const auto [first, last] = contentsOf(folder).equal_range(fs::file_size(copy));
        for (auto there = first; there != last; ++there) {
            if (isCopy(there->second, copy, stop))
                return there->second;
        }
    }
    return {};
}

// Where earlier imports may have put it: with its shot, and where the pattern leads. That may number folders.
std::vector<fs::path> ImportTargets::foldersFor(const Path &file, const QDateTime &date) const
{
    std::vector<Path> folders;
    if (const auto shot = m_shots.find(FileGroups::shotOf(file)); shot != m_shots.end())
        folders.push_back(shot->second.parent_path());
    Path last;
    for (qint64 number = 0;; ++number) {
        const Path folder = m_processor.path(file, date, number).parent_path();
        if (folder == last || !fs::is_directory(folder))
            return folders;
        folders.push_back(last = folder);
    }
}

// Hidden files are none that anybody would find there.
ImportTargets::Contents &ImportTargets::contentsOf(const Path &folder)
{
    const auto [known, isNew] = m_folders.try_emplace(folder);
    if (isNew) {
        for (const fs::directory_entry &entry : fs::directory_iterator(folder)) {
            std::error_code gone;
            const uintmax_t size = entry.is_regular_file(gone) ? entry.file_size(gone) : 0;
            if (!gone && !entry.path().filename().native().starts_with('.'))
                known->second.emplace(size, entry.path());
        }
    }
    return known->second;
}

// ---- What comes

fs::path ImportTargets::freePath(const Path &file, const QDateTime &date)
{
    const auto clashes = [&](const Path &path) {
        return fs::is_directory(path.parent_path()) && m_transfer->clashAt(m_transfer->spellingOf(path));
    };
    if (const auto shot = m_shots.find(FileGroups::shotOf(file)); shot != m_shots.end()) {
        const Path beside = Path(shot->second).replace_extension(file.extension());
        if (!clashes(beside))
            return beside;
    }
    const auto isUsed = [&](const Path &path) {
        return clashes(path) || !m_transfer->filesOfShot(path).empty();
    };
    Path path = m_processor.path(file, date, m_nextNumber);
    while (m_processor.countsNames() && isUsed(path))
        path = m_processor.path(file, date, ++m_nextNumber);
    ++m_nextNumber;
    return m_names.claim(path, isUsed);
}
