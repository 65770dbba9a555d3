#include "ScratchFolder.h"

#include "fileError.h"

#include <cerrno>
#include <cstdlib>
#include <system_error>

#include <sys/stat.h>

namespace fs = std::filesystem;

fs::path ScratchFolder::path()
{
    const std::lock_guard lock(m_mutex);
    if (m_folder && fs::is_directory(m_folder->path()))
        return m_folder->path();
    const fs::path base = m_base().is_absolute() ? m_base() : fs::absolute(fs::temp_directory_path());
    fs::create_directories(base);
    m_folder.emplace(base / "Vosk");
    if (mkdir(m_folder->path().c_str(), 0700)) {
        const std::error_code error(errno, std::generic_category());
        m_folder.reset(); // or another user's folder of that name would be taken for it
        throw fs::filesystem_error("mkdir", base, error);
    }
    return m_folder->path();
}

fs::path ScratchFolder::makeFolder()
{
    std::string folder = path() / "XXXXXX";
    if (!mkdtemp(folder.data()))
        throwFileError("Can't make", folder);
    return folder;
}
