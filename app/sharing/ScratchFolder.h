#pragma once

#include "PathSetting.h"
#include "SharedObject.h"
#include "UnfinishedItem.h"

#include <filesystem>
#include <mutex>
#include <optional>

// Where copies wait for other programs until this one quits or, after a kill, starts again. Only the user
// can enter it.
class ScratchFolder : public SharedObject<ScratchFolder> {
public:
    // Made when first asked for, and again when it is gone. For workers; throws filesystem_error.
    std::filesystem::path path();
    // A new one within it.
    std::filesystem::path makeFolder();

private:
    PathSetting m_base{"KXScratchDirectory"};
    std::mutex m_mutex;
    std::optional<UnfinishedItem> m_folder;
};
