#pragma once

#include "SQLiteDatabase.h"

// A database of what can be made again. It tells of pictures that other users may not see.
class CacheDatabase : public SQLiteDatabase {
public:
    // Makes the folder and the file if there are none.
    explicit CacheDatabase(const std::filesystem::path &file);

    // With its log. Nobody may have it open.
    static void remove(const std::filesystem::path &file);
};
