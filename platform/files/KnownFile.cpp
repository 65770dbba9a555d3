#include "KnownFile.h"

#include <algorithm>
#include <mutex>

#include <QHash>

#include "WeakMultiMap.h"

namespace {

using Versions = std::vector<FileMark>;

bool holds(const Versions &versions, const FileMark &file)
{
    return std::ranges::any_of(versions, [&](const FileMark &mark) { return mark.isSameFile(file); });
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
    void insert(const std::shared_ptr<Versions> &file) { byOrigin.insert(originOf(file->back()), file); }

    std::vector<std::shared_ptr<Versions>> find(const FileMark &file) const
    {
        auto files = byOrigin.find(originOf(file));
        std::erase_if(files, [&](const auto &versions) { return !holds(*versions, file); });
        return files;
    }

private:
    // What all marks of one file have in common.
    static size_t originOf(const FileMark &mark)
    {
        return mark.birthTime ? size_t(mark.birthTime) : qHashMulti(0, mark.size, mark.modificationTime);
    }
};

} // namespace

KnownFile::KnownFile(const FileMark &mark)
    : m_versions(std::make_shared<Versions>(Versions{mark}))
{
    std::lock_guard lock(Marks::shared().mutex);
    Marks::shared().insert(m_versions);
}

bool KnownFile::isAt(const std::filesystem::path &path) const
{
    const std::optional<FileMark> found = FileMark::read(path);
    std::lock_guard lock(Marks::shared().mutex);
    return found && holds(*m_versions, *found);
}

void KnownFile::succeeded(const FileMark &old, const std::filesystem::path &successor)
{
    const std::optional<FileMark> now = FileMark::read(successor);
    if (!now)
        return;
    std::lock_guard lock(Marks::shared().mutex);
    for (const auto &versions : Marks::shared().find(old)) {
        versions->push_back(*now);
        Marks::shared().insert(versions);
    }
}
