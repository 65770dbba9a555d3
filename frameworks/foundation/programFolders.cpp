/*
 * Gives the program a folder of its own in the user's usual places for settings, data and cache,
 * and prepares the three at the start.
 */
#include "programFolders.h"

#include "AccessRights.h"
#include "systemFolder.h"

namespace {

std::filesystem::path folder(QStandardPaths::StandardLocation location)
{
    return systemFolder(location) / "org.vosk.vosk";
}

} // namespace

std::filesystem::path programFolders::settings()
{
    return folder(QStandardPaths::GenericConfigLocation);
}

std::filesystem::path programFolders::data()
{
    return folder(QStandardPaths::GenericDataLocation);
}

std::filesystem::path programFolders::cache()
{
    return folder(QStandardPaths::GenericCacheLocation);
}

void programFolders::makePrivate()
{
    for (const std::filesystem::path &folder : {settings(), data(), cache()}) {
        std::error_code ignored; // whoever writes there will tell
        // With an error code it doesn't throw, so a folder that can't be made doesn't keep the
        // next ones from their turn.
        std::filesystem::create_directories(folder, ignored);
        AccessRights::makePrivate(folder);
    }
}
