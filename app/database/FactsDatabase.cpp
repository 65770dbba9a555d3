#include "FactsDatabase.h"

#include <utility>

#include <QDebug>

namespace fs = std::filesystem;

namespace {

constexpr size_t savedAtOnce = 200;
constexpr int64_t mostRows = 300'000; // some 200 MB

FactsDatabase *programsDatabase = nullptr;

} // namespace

FactsDatabase::FactsDatabase(fs::path file)
    : m_file(std::move(file))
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
    use([&] {
        m_question->ask(file.native(), version);
        while (m_question->next()) // to the end, or the file would stay as it is for this connection
            facts = m_question->bytes(0);
    });
    return facts;
}

std::vector<fs::path> FactsDatabase::folders()
{
    std::vector<fs::path> folders;
    std::lock_guard lock(m_mutex);
    use([&] {
        folders.clear();
        auto rows = m_database->query("select distinct rtrim(file, replace(file, '/', '')) from Facts");
        while (rows.next())
            folders.emplace_back(rows.text(0));
    });
    return folders;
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
    use([this] {
        m_database->execute("begin immediate");
        auto row = m_database->query("replace into Facts (file, version, facts) values (?, ?, ?)");
        for (const Row &unsaved : m_unsaved) {
            row.ask(unsaved.file, unsaved.version, unsaved.facts);
            row.next();
        }
        m_database->execute("delete from Facts where pk <= (select max(pk) from Facts) - ?", mostRows);
        m_database->execute("commit");
    });
    m_unsaved.clear();
}

// A damaged file is begun anew. After any other failure the program does without.
void FactsDatabase::use(const std::function<void()> &work)
{
    for (int attempt = 0; attempt < 2 && !m_hasFailed; ++attempt) {
        try {
            if (!m_database)
                open();
            return work();
        } catch (const SQLiteError &error) {
            qWarning() << "The database of facts fails:" << error.what() << error.code();
            m_question.reset();
            m_database.reset(); // which ends a transaction
            m_hasFailed = attempt > 0 || !error.isDamage();
            if (error.isDamage())
                CacheDatabase::remove(m_file);
        }
    }
}

void FactsDatabase::open()
{
    m_database.emplace(m_file);
    m_database->execute("create table if not exists Facts (pk integer primary key, file varchar unique, "
                        "version blob, facts blob)");
    m_question = m_database->query("select facts from Facts where file = ? and version = ?");
}
