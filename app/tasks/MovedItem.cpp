#include "MovedItem.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "FileTransfer.h"
#include "freeNames.h"
#include "transferChecks.h"

namespace fs = std::filesystem;

namespace {

// In the order of the saves, so that going through them once leads to the newest version.
struct Versions {
    std::mutex mutex;
    std::vector<std::pair<FileMark, FileMark>> successors;

    static Versions &shared()
    {
        static Versions versions;
        return versions;
    }
};

} // namespace

MovedItem::MovedItem(const FileGroup &before, const fs::path &now)
    : m_file(KXFSRef::fsRefForPath(now))
    , m_mark(FileMark::of(now))
    , m_before(before)
{
}

void MovedItem::savedOver(const FileMark &old, const fs::path &version)
{
    const std::optional<FileMark> saved = FileMark::read(version);
    std::lock_guard lock(Versions::shared().mutex);
    if (saved)
        Versions::shared().successors.emplace_back(old, *saved);
}

bool MovedItem::isAt(const fs::path &path) const
{
    const std::optional<FileMark> found = FileMark::read(path);
    FileMark mark = m_mark;
    std::lock_guard lock(Versions::shared().mutex);
    for (const auto &[old, version] : Versions::shared().successors) {
        if (mark.isSameFile(old))
            mark = version;
    }
    return found && mark.isSameFile(*found);
}

FileGroup MovedItem::group(FileTransfer &transfer) const
{
    const fs::path path = m_file.path();
    if (!isTaken(path))
        throw fs::filesystem_error("Gone", path, make_error_code(std::errc::no_such_file_or_directory));
    if (!isAt(path))
        refuse(OtherFile, path);
    FileGroup group = transfer.groupOf(path);
    const FileGroup own = m_before.at(path);
    std::erase_if(group.sidecars, [&](const FileGroup::Sidecar &sidecar) {
        return sidecar.isShared
            && std::ranges::find(own.sidecars, sidecar.path, &FileGroup::Sidecar::path) == own.sidecars.end();
    });
    return group;
}
