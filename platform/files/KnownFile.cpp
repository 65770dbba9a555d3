#include "KnownFile.h"

#include <algorithm>
#include <mutex>

#include <QHash>

#include "WeakMultiMap.h"

namespace {

using Versions = std::vector<FileState>;

bool holds(const Versions &versions, const FileState &file)
{
    return std::ranges::any_of(versions, [&](const FileState &mark) { return mark.isSameFile(file); });
}

struct Marks {
    std::mutex mutex; // for the marks as well
    WeakMultiMap<size_t, Versions> byOrigin;

    static Marks &shared()
    {
        // It never ends: a dead disk may answer a worker while the process does.
        static Marks &marks = *new Marks;
        return marks;
    }

    // The newest version is the last.
    void insert(const std::shared_ptr<Versions> &file) { byOrigin.insert(file->back().origin(), file); }

    std::vector<std::shared_ptr<Versions>> find(const FileState &file) const
    {
        auto files = byOrigin.find(file.origin());
        std::erase_if(files, [&](const auto &versions) { return !holds(*versions, file); });
        return files;
    }
};

} // namespace

KnownFile::KnownFile(const FileState &mark)
    : m_versions(std::make_shared<Versions>(Versions{mark}))
{
    std::lock_guard lock(Marks::shared().mutex);
    Marks::shared().insert(m_versions);
}

bool KnownFile::isAt(const std::filesystem::path &path) const
{
    const std::optional<FileState> found = FileState::read(path);
    std::lock_guard lock(Marks::shared().mutex);
    return found && holds(*m_versions, *found);
}

void KnownFile::succeeded(const FileState &old, const std::filesystem::path &successor)
{
    const std::optional<FileState> now = FileState::read(successor);
    if (!now)
        return;
    std::lock_guard lock(Marks::shared().mutex);
    for (const auto &versions : Marks::shared().find(old)) {
        versions->push_back(*now);
        Marks::shared().insert(versions);
    }
}
