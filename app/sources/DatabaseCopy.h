#pragma once

#include "SQLiteDatabase.h"
#include "UnfinishedItem.h"

// Another program's database, read from a private copy: opening the file itself would write beside it, and
// ignoring its log would lose what was added last. Whoever made it may have meant harm, so nothing in it
// acts, and what it answers has a bound. Throws what fails.
class DatabaseCopy {
public:
    explicit DatabaseCopy(const std::filesystem::path &file);

    class Rows : public SQLiteDatabase::Rows {
    public:
        std::string text(int column);

    private:
        friend class DatabaseCopy;
        Rows(SQLiteDatabase::Rows rows, size_t &size)
            : SQLiteDatabase::Rows(std::move(rows))
            , m_size(size)
        {
        }

        size_t &m_size; // of all texts so far
    };

    // The text is ours alone, never the database's.
    Rows query(const std::string &sql);
    bool hasTable(const std::string &name);

private:
    const UnfinishedItem m_folder;
    SQLiteDatabase m_database;
    size_t m_size = 0;
};
