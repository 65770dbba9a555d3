#pragma once

#include "SQLiteDatabase.h"
#include "UnfinishedItem.h"

// Another program's database, read from a private copy: opening the file itself would write beside it, and
// ignoring its log would lose what was added last. Throws what fails.
class DatabaseCopy {
public:
    explicit DatabaseCopy(const std::filesystem::path &file);

    // The text is ours alone, never the database's.
    SQLiteDatabase::Rows query(const std::string &sql) { return m_database.query(sql.c_str()); }
    bool hasTable(const std::string &name);

private:
    const UnfinishedItem m_folder;
    SQLiteDatabase m_database;
};
