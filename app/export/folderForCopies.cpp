#include "folderForCopies.h"

#include "isInside.h"
#include "systemFolder.h"

namespace fs = std::filesystem;

namespace {

// Programs close their own folders there to others, which hardly anybody does who works there on purpose.
bool isPassingAmongTemporaryFiles(const fs::path &folder)
{
    const fs::path temporary = systemFolder(QStandardPaths::TempLocation);
    if (folder == temporary || !isInside(folder, temporary))
        return folder == temporary;
    std::error_code error;
    const fs::path first = temporary / *folder.lexically_relative(temporary).begin();
    constexpr fs::perms others = fs::perms::group_all | fs::perms::others_all;
    return (fs::status(first, error).permissions() & others) == fs::perms::none;
}

bool isPassing(const fs::path &folder)
{
    const fs::path sandboxes = systemFolder(QStandardPaths::HomeLocation) / ".var/app";
    return isInside(folder, systemFolder(QStandardPaths::GenericCacheLocation)) || isInside(folder, sandboxes)
        || isPassingAmongTemporaryFiles(folder);
}

} // namespace

fs::path folderForCopies(const IVImage &image)
{
    const fs::path folder = image.path().parent_path();
    return image.isMovable() && !isPassing(folder) ? folder : systemFolder(QStandardPaths::PicturesLocation);
}
