#include "CacheDatabase.h"

namespace fs = std::filesystem;

static const fs::path &withFolder(const fs::path &file)
{
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    return file;
}

CacheDatabase::CacheDatabase(const fs::path &file, std::initializer_list<const char *> statements)
    : SQLiteDatabase(withFolder(file))
{
    std::error_code ignored;
    fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write, ignored); // its journal follows
    execute("pragma auto_vacuum = incremental"); // for a new file alone, and before anything else
    // No log, since SQLite maps a file for it: on a full btrfs, who writes into a mapped file is killed. The
    // journal stays, but empty. Else who copies both, and later the file alone, would have an old journal
    // that takes back what the file has learnt since.
    try {
        execute("pragma journal_mode = truncate");
    } catch (const SQLiteError &) { // an earlier version of the program still uses a log
    }
    execute("pragma synchronous = normal");
    for (const char *statement : statements)
        execute(statement);
}

constexpr const char *endings[] = {"", "-journal", "-wal", "-shm"};

void CacheDatabase::remove(const fs::path &file)
{
    for (const char *ending : endings) {
        std::error_code ignored;
        fs::remove(file.native() + ending, ignored);
    }
}

void CacheDatabase::putAside(const fs::path &file)
{
    for (const char *ending : endings) {
        std::error_code ignored;
        fs::rename(file.native() + ending, file.native() + ".damaged" + ending, ignored);
    }
}
