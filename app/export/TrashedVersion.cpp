#include "TrashedVersion.h"

#include "AppleDouble.h"
#include "FileTransfer.h"
#include "ItemCopy.h"
#include "SaveHold.h"
#include "Trash.h"
#include "UnfinishedItem.h"
#include "flushToDevice.h"
#include "freeNames.h"

#include <QScopeGuard>

namespace fs = std::filesystem;

bool TrashedVersion::isPossible(const fs::path &file)
{
    return FileTransfer().hasTrash(file.parent_path());
}

TrashedVersion::TrashedVersion(const fs::path &file, const std::stop_token &stop)
{
    if (!isPossible(file))
        return;
    const fs::path place = Trash(file.parent_path()).reservePlace({file}, m_note);
    m_copy.item = place;
    auto unlessMade = qScopeGuard([this] { remove(m_copy); });
    // On a disk that many write to, others may put a folder of theirs in the trash's place meanwhile.
    const UnfinishedItem made(Trash::isOfVolume(place) ? file : place);
    ItemCopy(stop).make(file, made.path());
    SaveHold::completeCopy(file, made.path());
    if (const fs::path attributes = AppleDouble::pathFor(made.path()); isTaken(attributes))
        Trash::take(attributes, AppleDouble::pathFor(place));
    Trash::take(made.path(), place);
    flushToDevice({place, AppleDouble::pathFor(place), place.parent_path()});
    unlessMade.dismiss();
}

void TrashedVersion::remove(const FileGroup &copy)
{
    if (copy.item.empty())
        return;
    std::error_code ignored;
    fs::remove(copy.item, ignored);
    fs::remove(AppleDouble::pathFor(copy.item), ignored);
    Trash::forget(copy);
}
