#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>

#include <QByteArray>

struct sqlite3;
struct sqlite3_stmt;

class SQLiteError : public std::runtime_error {
public:
    SQLiteError(const char *message, int code)
        : std::runtime_error(message)
        , m_code(code)
    {
    }

    int code() const { return m_code; }
    bool isDamage() const; // the file is no database, or not a whole one

private:
    const int m_code;
};

// One connection to a database file, for one thread at a time. All operations throw SQLiteError.
class SQLiteDatabase {
public:
    // Makes the file if there is none.
    explicit SQLiteDatabase(const std::filesystem::path &file);
    // Reads a document that others made, whose bytes stay where they are.
    explicit SQLiteDatabase(std::span<const uint8_t> file);

    // For a file that others made: its views and triggers do nothing, and what it makes endless or too large
    // fails. A query for a million pictures takes some ten million steps.
    void distrust(int mostSteps = 1'000'000'000);
    static constexpr int largestForeignValue = 256 << 20;
    // Whether all tables that the query names store their values. What is computed, or stands once for all
    // rows, may take any time, and fill any disk while it is sorted.
    bool isPlain(const std::string &sql);
    // When it is closed, its log stays, but empty. Else who copies both, and later the file alone, would have
    // an old log that takes back what the file has learnt since.
    void keepLog();

    // The rows that a statement answers, one after the other.
    class Rows {
    public:
        // Begins again with these values. Parsing a short statement takes longer than its answer.
        template <typename... Values> void ask(const Values &...values)
        {
            reset();
            [[maybe_unused]] int index = 0;
            (bind(++index, values), ...);
        }
        bool next();
        int64_t integer(int column) const;
        double real(int column) const;
        std::string text(int column) const;
        QByteArray bytes(int column) const;

    private:
        friend class SQLiteDatabase;
        Rows(sqlite3 *database, const char *sql);

        void reset();
        void bind(int index, int64_t value);
        void bind(int index, double value);
        void bind(int index, const std::string &value);
        void bind(int index, const QByteArray &value);
        void check(int result) const;

        struct Finalize {
            void operator()(sqlite3_stmt *statement) const;
        };
        std::unique_ptr<sqlite3_stmt, Finalize> m_statement;
    };

    // Every "?" stands for one of the values.
    template <typename... Values> Rows query(const char *sql, const Values &...values)
    {
        Rows rows(m_database.get(), sql);
        rows.ask(values...);
        return rows;
    }
    template <typename... Values> void execute(const char *sql, const Values &...values)
    {
        Rows rows = query(sql, values...);
        while (rows.next()) { }
    }

private:
    struct Close {
        void operator()(sqlite3 *database) const;
    };
    std::unique_ptr<sqlite3, Close> m_database;
};
