#pragma once

#include "CacheDatabase.h"

#include <mutex>
#include <optional>
#include <vector>

// What files say of themselves, for the next time that somebody sorts or searches their folder: one row a
// file. All of it can be made again, so a failure only costs time, and nothing here throws. Safe to use from
// any thread.
class FactsDatabase {
public:
    explicit FactsDatabase(std::filesystem::path file);
    // Writes what still waits.
    ~FactsDatabase();
    FactsDatabase(const FactsDatabase &) = delete;
    FactsDatabase &operator=(const FactsDatabase &) = delete;

    // The program's. None where nobody has made it.
    static FactsDatabase *running();

    // None when another version is stored.
    std::optional<QByteArray> find(const std::filesystem::path &file, const QByteArray &version);
    // Soon. Those that were stored first make room.
    void save(const std::filesystem::path &file, const QByteArray &version, const QByteArray &facts);

private:
    struct Row {
        std::string file;
        QByteArray version;
        QByteArray facts;
    };
    struct Tables {
        explicit Tables(const std::filesystem::path &file);

        CacheDatabase database;
        // Parsed once, since many thousands follow each other.
        SQLiteDatabase::Rows question =
            database.query("select facts from Facts where file = ? and version = ?");
    };

    void write();

    std::mutex m_mutex; // guards all below
    CacheTables<Tables> m_tables;
    std::vector<Row> m_unsaved;
};
