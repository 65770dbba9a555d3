#pragma once

#include "SQLiteDatabase.h"

#include <chrono>
#include <functional>
#include <initializer_list>
#include <memory>
#include <utility>

#include <QDebug>

// A database of what can be made again. It tells of pictures that other users may not see.
class CacheDatabase : public SQLiteDatabase {
public:
    // Makes the folder and the file if there are none. The statements see to it that it has its tables.
    explicit CacheDatabase(
        const std::filesystem::path &file, std::initializer_list<const char *> statements = {});

    // With its log. Nobody may have it open.
    static void remove(const std::filesystem::path &file);
    // The same for one that tells more than can be made again: somebody may still save some of it.
    static void putAside(const std::filesystem::path &file);
};

// The tables of such a file, for whoever can do without them: nothing here throws. A damaged file is removed
// (or what else is given) and begun anew. Other failures may pass, as a full disk has room again some day, so
// it is tried again after a rest. Tables are made of the file's path. For one thread at a time.
template <typename Tables> class CacheTables {
public:
    using Discard = void (*)(const std::filesystem::path &file);
    explicit CacheTables(std::filesystem::path file, Discard discard = CacheDatabase::remove)
        : m_file(std::move(file))
        , m_discard(discard)
    {
    }

    // The work is begun again when it fails, and it may not be done at all.
    void use(const std::function<void(Tables &)> &work)
    {
        constexpr int mostAttempts = 2;
        for (int attempt = 1; attempt <= mostAttempts && Clock::now() >= m_restsUntil; ++attempt) {
            try {
                if (!m_tables)
                    m_tables = std::make_unique<Tables>(m_file);
                work(*m_tables);
                m_hasFailed = false;
                return;
            } catch (const SQLiteError &error) {
                if (!std::exchange(m_hasFailed, true))
                    qWarning() << m_file.filename().c_str() << "fails:" << error.what() << error.code();
                m_tables.reset(); // which ends a transaction
                if (error.isDamage())
                    m_discard(m_file);
                if (attempt == mostAttempts)
                    m_restsUntil = Clock::now() + std::chrono::seconds(1);
            }
        }
    }

private:
    using Clock = std::chrono::steady_clock;

    const std::filesystem::path m_file;
    const Discard m_discard;
    std::unique_ptr<Tables> m_tables; // none until somebody uses them
    Clock::time_point m_restsUntil;
    bool m_hasFailed = false; // last time
};
