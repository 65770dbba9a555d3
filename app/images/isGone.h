#pragma once

#include "IVImage.h"
#include "Trash.h"

// Deleted, or in the trash, as far as anybody has told: windows ask this at each step, and no disk may hold
// them up.
inline bool isGone(const IVImage &image)
{
    return image.isOnDisk()
        && (KXFSRef::known(image.path()) != image.fsRef() || Trash::isInTrash(image.path()));
}
