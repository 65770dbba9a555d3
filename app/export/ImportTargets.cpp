#include "ImportTargets.h"

#include "FileKind.h"
#include "PictureMark.h"
#include "fileContents.h"
#include "rememberedFacts.h"

#include <algorithm>
#include <string_view>

#include <QScopeGuard>

#include <fcntl.h>
#include <unistd.h>

namespace fs = std::filesystem;
using KXImageIO::PictureMark;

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

int64_t timeTaken(const fs::path &picture)
{
    if (const auto described = rememberedFacts::find(picture, PictureState::of(picture)))
        return PictureMark::timeIn(*described);
    return PictureMark::of(picture).time;
}

// Metadata are written into the beginning of a file, whose marks tell the pixels that may begin there. All
// that follows has to be the same, since half a picture has the mark of the whole.
bool haveSameRest(const fs::path &file, const fs::path &original, const std::stop_token &stop)
{
    constexpr off_t beginning = 64 << 10;
    const auto sizeOf = [](int descriptor) { return std::max<off_t>(lseek(descriptor, 0, SEEK_END), 0); };
    const FileDescriptor one = openRegularFile(file, O_NOFOLLOW);
    const FileDescriptor other = openRegularFile(original, O_NOFOLLOW);
    if (!one.isOpen() || !other.isOpen())
        return false;
    const off_t ends[] = {sizeOf(one), sizeOf(other)};
    if (std::ranges::min(ends) <= beginning)
        return false; // of so little, nobody knows how much is missing
    std::vector<char> found(beginning), expected(beginning);
    for (off_t left = std::ranges::min(ends) - beginning; left > 0; left -= beginning) {
        const auto count = size_t(std::min(left, beginning));
        if (stop.stop_requested() || pread(one, found.data(), count, ends[0] - left) != ssize_t(count)
            || pread(other, expected.data(), count, ends[1] - left) != ssize_t(count)
            || !std::equal(found.begin(), found.begin() + ptrdiff_t(count), expected.begin()))
            return false;
    }
    return true;
}

} // namespace

std::optional<MovedItem> ImportTargets::place(
    const UnfinishedItem &copy, const Path &file, const Dates &dates, const std::stop_token &stop)
{
    return bring({copy.path()}, file, dates, stop,
        [&](const Path &to) { m_transfer->place(copy, to, FileTransfer::Existing::Keep); });
}

std::optional<MovedItem> ImportTargets::copy(
    const Path &file, const Dates &dates, const FileTransfer::Options &options)
{
    return bring(m_transfer->groupToCopy(file), file, dates, options.stop,
        [&](const Path &to) { m_transfer->copy(file, to, options); });
}

std::optional<MovedItem> ImportTargets::bring(const FileGroup &source, const Path &file, const Dates &dates,
    const std::stop_token &stop, const std::function<void(const Path &to)> &put)
{
    const std::string shot = FileGroups::shotOf(file);
    if (const auto twin = twinOf(source.item, file, dates, stop)) {
        m_shots.try_emplace(shot, *twin);
        return {};
    }
    const Path path = freePath(file, source, dates.taken);
    const uintmax_t size = fs::file_size(source.item);
    fs::create_directories(path.parent_path());
    put(path);
    contentsOf(path.parent_path()).emplace(size, path);
    m_shots.try_emplace(shot, path);
    return MovedItem(*m_transfer, source, path);
}

void ImportTargets::finish()
{
    const auto end = qScopeGuard([this] { m_transfer.reset(); });
    m_transfer->flush();
}

// ---- What is there already

std::optional<fs::path> ImportTargets::twinOf(
    const Path &copy, const Path &file, const Dates &dates, const std::stop_token &stop)
{
    std::optional<Sample> sample;
    const std::vector<Path> folders = foldersFor(file, dates);
    for (const Path &folder : folders) {
        const auto [first, last] = contentsOf(folder).equal_range(fs::file_size(copy));
        for (auto there = first; there != last; ++there) {
            if (!sample)
                sample = sampleOf(copy);
            const auto [known, isNew] = m_samples.try_emplace(there->second);
            if (isNew)
                known->second = sampleOf(there->second);
            if (known->second == *sample && isCopy(there->second, copy, stop))
                return there->second;
        }
    }
    return savedTwinOf(copy, folders, stop);
}

std::optional<fs::path> ImportTargets::savedTwinOf(
    const Path &copy, const std::vector<Path> &folders, const std::stop_token &stop)
{
    const PictureMark mark = PictureMark::of(copy);
    if (!mark.time || !mark.pixels)
        return {};
    const auto isTwin = [&](const Path &there) {
        const PictureMark found = PictureMark::of(there);
        return found.pixels == mark.pixels && !found.hasOtherTime(mark) && haveSameRest(there, copy, stop);
    };
    for (const Path &folder : folders) {
        const auto [first, last] = timesIn(folder, stop).equal_range(mark.time);
        const auto twin = std::find_if(first, last, [&](const auto &there) { return isTwin(there.second); });
        if (twin != last)
            return twin->second;
    }
    return {};
}

const ImportTargets::Times &ImportTargets::timesIn(const Path &folder, const std::stop_token &stop)
{
    const auto [known, isNew] = m_times.try_emplace(folder);
    if (isNew) {
        for (const auto &[size, file] : contentsOf(folder)) {
            if (fileKindOf(file.filename().native()) != FileKind::Other && !stop.stop_requested())
                known->second.emplace(timeTaken(file), file);
        }
    }
    return known->second;
}

// The raw files of a burst have one size and begin alike. To read all of them for each would take hours.
ImportTargets::Sample ImportTargets::sampleOf(const Path &file)
{
    const FileDescriptor opened = openRegularFile(file, O_NOFOLLOW);
    std::error_code gone;
    const uintmax_t size = fs::file_size(file, gone);
    char middle[4096];
    const ssize_t count =
        opened.isOpen() && !gone ? pread(opened, middle, sizeof middle, off_t(size / 2)) : 0;
    return std::hash<std::string_view>()({middle, size_t(std::max<ssize_t>(count, 0))});
}

// Where earlier imports may have put it: with its shot, and where the pattern leads. That may number folders.
// A raw that tells no date went by that of its file, and took a JPEG along that tells another.
std::vector<fs::path> ImportTargets::foldersFor(const Path &file, const Dates &dates) const
{
    std::vector<Path> folders;
    if (const auto shot = m_shots.find(FileGroups::shotOf(file)); shot != m_shots.end())
        folders.push_back(shot->second.parent_path());
    std::vector<QDateTime> days{dates.taken};
    if (m_processor.needsDate() && dates.made.isValid())
        days.push_back(dates.made);
    for (const QDateTime &day : days) {
        Path last;
        for (qint64 number = 0;; ++number) {
            const Path folder = m_processor.path(file, day, number).parent_path();
            if (folder == last || !fs::is_directory(folder))
                break;
            folders.push_back(last = folder);
        }
    }
    return folders;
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

fs::path ImportTargets::freePath(const Path &file, const FileGroup &source, const QDateTime &date)
{
    const auto clashes = [&](const Path &path) {
        return fs::is_directory(path.parent_path())
            && m_transfer->clashAt(m_transfer->spellingOf(path), source);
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
