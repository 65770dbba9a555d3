#include "DatabaseCopy.h"

#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

fs::path copyOfDatabase(const fs::path &file, const fs::path &folder)
{
    fs::create_directories(folder);
    fs::permissions(folder, fs::perms::owner_all);
    const fs::path copy = folder / "catalog";
    for (const std::string ending : {"", "-wal", "-journal"}) {
        if (!ending.empty() && !fs::exists(file.native() + ending))
            continue;
        fs::copy_file(file.native() + ending, copy.native() + ending);
        fs::permissions(copy.native() + ending, fs::perms::owner_read | fs::perms::owner_write);
    }
    return copy;
}

} // namespace

DatabaseCopy::DatabaseCopy(const fs::path &file)
    : m_folder(programFolders::cache() / "library")
    , m_database(copyOfDatabase(file, m_folder.path()))
{
}

bool DatabaseCopy::hasTable(const std::string &name)
{
    return m_database.query("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", name).next();
}
