#include "FactsDatabase.h"

#include <utility>

namespace fs = std::filesystem;

namespace {

constexpr size_t savedAtOnce = 200;
constexpr int64_t mostRows = 300'000; // some 200 MB

FactsDatabase *programsDatabase = nullptr;

} // namespace

FactsDatabase::Tables::Tables(const fs::path &file)
    : database(file,
        {"create table if not exists Facts (pk integer primary key, file varchar unique, version blob, facts "
         "blob)"})
{
}

FactsDatabase::FactsDatabase(fs::path file)
    : m_tables(std::move(file))
{
    programsDatabase = this;
}

FactsDatabase::~FactsDatabase()
{
    programsDatabase = nullptr;
    std::lock_guard lock(m_mutex);
    if (!m_unsaved.empty())
        write();
}

FactsDatabase *FactsDatabase::running()
{
    return programsDatabase;
}

std::optional<QByteArray> FactsDatabase::find(const fs::path &file, const QByteArray &version)
{
    std::optional<QByteArray> facts;
    std::lock_guard lock(m_mutex);
    m_tables.use([&](Tables &tables) {
        tables.question.ask(file.native(), version);
        while (tables.question.next()) // to the end, or the file would stay as it is for this connection
            facts = tables.question.bytes(0);
    });
    return facts;
}

void FactsDatabase::save(const fs::path &file, const QByteArray &version, const QByteArray &facts)
{
    std::lock_guard lock(m_mutex);
    m_unsaved.push_back({file.native(), version, facts});
    if (m_unsaved.size() >= savedAtOnce)
        write();
}

void FactsDatabase::write()
{
    m_tables.use([this](Tables &tables) {
        SQLiteDatabase &database = tables.database;
        database.execute("begin immediate");
        auto row = database.query("replace into Facts (file, version, facts) values (?, ?, ?)");
        for (const Row &unsaved : m_unsaved) {
            row.ask(unsaved.file, unsaved.version, unsaved.facts);
            row.next();
        }
        database.execute("delete from Facts where pk <= (select max(pk) from Facts) - ?", mostRows);
        database.execute("commit");
    });
    m_unsaved.clear();
}
