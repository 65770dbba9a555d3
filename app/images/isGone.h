#pragma once

#include "IVImage.h"
#include "Trash.h"

// Deleted, or in the trash.
inline bool isGone(const IVImage &image)
{
    return image.isOnDisk() && (!image.fsRef().isValid() || Trash::contains(image.path()));
}
