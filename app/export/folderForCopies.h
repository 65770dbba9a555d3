#pragma once

#include "IVImage.h"
#include "systemFolder.h"

// Where saving a picture begins: beside it, but never among the files of another program's library.
inline std::filesystem::path folderForCopies(const IVImage &image)
{
    return image.isInReadOnlyLibrary() ? systemFolder(QStandardPaths::PicturesLocation)
                                       : image.path().parent_path();
}
