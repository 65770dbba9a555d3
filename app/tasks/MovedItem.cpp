#include "MovedItem.h"

#include <algorithm>

#include "FileTransfer.h"
#include "freeNames.h"
#include "transferChecks.h"

namespace fs = std::filesystem;

// Another program may have renamed it. Whoever looks at a file finds its reference.
static void lookBeside(const fs::path &missing)
{
    std::error_code error;
    for (fs::directory_iterator entry(missing.parent_path(), error), end; !error && entry != end;
         entry.increment(error))
        KXFSRef::fsRefForPath(entry->path());
}

MovedItem::MovedItem(const FileGroup &before, const fs::path &now)
    : m_file(KXFSRef::fsRefForPath(now))
    , m_known(FileState::of(now))
    , m_before(before)
{
}

FileGroup MovedItem::group(FileTransfer &transfer) const
{
    if (!isTaken(m_file.path()))
        lookBeside(m_file.path());
    const fs::path path = m_file.path();
    if (!isTaken(path))
        refuse(Gone, path);
    if (!m_known.isAt(path))
        refuse(OtherFile, path);
    FileGroup group = transfer.groupOf(path);
    const FileGroup own = m_before.at(path);
    std::erase_if(group.sidecars, [&](const FileGroup::Sidecar &sidecar) {
        return sidecar.isShared
            && std::ranges::find(own.sidecars, sidecar.path, &FileGroup::Sidecar::path) == own.sidecars.end();
    });
    return group;
}
