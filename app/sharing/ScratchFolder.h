#pragma once

#include "PathSetting.h"
#include "SharedObject.h"

#include <filesystem>
#include <mutex>

// Where copies wait for other programs until this one quits. Only the user can enter it.
class ScratchFolder : public SharedObject<ScratchFolder> {
public:
    ~ScratchFolder();

    // Made when first asked for, and again when it is gone. For workers; throws filesystem_error.
    std::filesystem::path path();

private:
    PathSetting m_base{"KXScratchDirectory"};
    std::mutex m_mutex;
    std::filesystem::path m_path;
};
