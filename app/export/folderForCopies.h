#pragma once

#include "IVImage.h"
#include "systemFolder.h"

// Where saving a picture begins: beside it, but never on a camera or among the files of another program's
// library.
inline std::filesystem::path folderForCopies(const IVImage &image)
{
    return image.isMovable() ? image.path().parent_path() : systemFolder(QStandardPaths::PicturesLocation);
}
