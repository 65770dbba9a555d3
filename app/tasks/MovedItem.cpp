#include "MovedItem.h"

#include <algorithm>

#include "FileTransfer.h"
#include "freeNames.h"
#include "transferChecks.h"

namespace fs = std::filesystem;

MovedItem::MovedItem(const FileGroup &before, const fs::path &now)
    : m_file(KXFSRef::fsRefForPath(now))
    , m_known(FileState::of(now))
    , m_before(before)
{
}

FileGroup MovedItem::group(FileTransfer &transfer) const
{
    const fs::path path = transfer.placeOf(m_file);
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
