#include "KnownFile.h"

#include <mutex>
#include <vector>

#include <QHash>

#include "WeakMultiMap.h"

namespace {

struct Marks {
    std::mutex mutex; // for the marks as well
    WeakMultiMap<size_t, FileMark> byOrigin;

    static Marks &shared()
    {
        // It never ends: a dead disk may answer a worker while the process does.
        static Marks &marks = *new Marks;
        return marks;
    }

    void insert(const std::shared_ptr<FileMark> &mark) { byOrigin.insert(originOf(*mark), mark); }

    std::vector<std::shared_ptr<FileMark>> find(const FileMark &file) const
    {
        auto marks = byOrigin.find(originOf(file));
        std::erase_if(marks, [&](const auto &mark) { return !mark->isSameFile(file); });
        return marks;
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
    : m_mark(std::make_shared<FileMark>(mark))
{
    std::lock_guard lock(Marks::shared().mutex);
    Marks::shared().insert(m_mark);
}

bool KnownFile::isAt(const std::filesystem::path &path) const
{
    const std::optional<FileMark> found = FileMark::read(path);
    std::lock_guard lock(Marks::shared().mutex);
    return found && m_mark->isSameFile(*found);
}

void KnownFile::succeeded(const FileMark &old, const std::filesystem::path &successor)
{
    const std::optional<FileMark> now = FileMark::read(successor);
    if (!now)
        return;
    std::lock_guard lock(Marks::shared().mutex);
    for (const auto &mark : Marks::shared().find(old)) {
        *mark = *now;
        Marks::shared().insert(mark);
    }
}
