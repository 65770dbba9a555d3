#include "ScratchFolder.h"

#include "fileError.h"

#include <cstdlib>
#include <string>

namespace fs = std::filesystem;

ScratchFolder::~ScratchFolder()
{
    std::error_code ignored;
    if (!m_path.empty())
        fs::remove_all(m_path, ignored);
}

fs::path ScratchFolder::path()
{
    const std::lock_guard lock(m_mutex);
    if (!m_path.empty() && fs::is_directory(m_path))
        return m_path;
    const fs::path base = m_base().is_absolute() ? m_base() : fs::absolute(fs::temp_directory_path());
    fs::create_directories(base);
    std::string name = base / "Vosk-XXXXXX";
    if (!mkdtemp(name.data()))
        throwFileError("mkdtemp", base);
    return m_path = name;
}
