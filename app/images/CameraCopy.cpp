#include "CameraCopy.h"

#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

fs::path placeOfCopies()
{
    fs::create_directories(programFolders::cache());
    return programFolders::cache() / "camera";
}

} // namespace

CameraCopy::CameraCopy(const CameraItem &item, const fs::path &name, const std::stop_token &stop,
    const CameraItem::Progress &progress)
    : m_folder(placeOfCopies())
    , m_path(m_folder.path() / name)
{
    fs::create_directory(m_folder.path());
    item.download(m_path, stop, progress);
}
