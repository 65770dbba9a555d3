#include "IVEditingContext.h"

#include "CacheDatabase.h"

#include <string_view>

#include <sys/xattr.h>

#include <QFile>
#include <QUrl>

namespace fs = std::filesystem;

namespace {

// A larger file is begun anew at the start.
constexpr uintmax_t largestFile = 1 << 30;
constexpr int schemaVersion = 1;

constexpr const char *schema[] = {
    "create table Volume (pk integer primary key, bsdName varchar, path varchar, volumeUUID varchar)",
    "create table Thumbnail (pk integer primary key, path varchar, name varchar, thumbnail blob, metadata "
    "blob, tmsCreate timestamp, alias blob, volumeid integer)",
    "create index Thumbnail_idx1 on Thumbnail (path)",
    "create index Thumbnail_idx2 on Thumbnail (path, name)",
    "pragma user_version = 1",
};

// A newer version of the program may have written the file: it is used as it is.
void createSchema(SQLiteDatabase &database)
{
    auto version = database.query("pragma user_version");
    if (!version.next() || version.integer(0) >= schemaVersion)
        return;
    for (const char *statement : schema)
        database.execute(statement);
}

// A wish that backup programs may heed, where the file system can keep it.
void excludeFromBackups(const fs::path &file)
{
    constexpr std::string_view no = "false";
    setxattr(file.c_str(), "user.xdg.robots.backup", no.data(), no.size(), 0);
}

std::string url(const fs::path &path)
{
    return QUrl::fromLocalFile(QFile::decodeName(path.c_str())).toEncoded().toStdString();
}

int64_t volumeKey(SQLiteDatabase &database, const DBVolume &volume)
{
    auto known = database.query("select pk from Volume where volumeUUID = ?", volume.volumeUUID);
    if (known.next())
        return known.integer(0);
    auto added =
        database.query("insert into Volume (bsdName, path, volumeUUID) values (?, ?, ?) returning pk",
            volume.bsdName, url(volume.path), volume.volumeUUID);
    added.next();
    return added.integer(0);
}

// Rolled back unless it was committed.
class Transaction {
public:
    explicit Transaction(SQLiteDatabase &database)
        : m_database(database)
    {
        m_database.execute("begin immediate");
    }
    ~Transaction()
    {
        if (m_isCommitted)
            return;
        try {
            m_database.execute("rollback");
        } catch (const SQLiteError &) { // the failure has ended it
        }
    }
    Transaction(const Transaction &) = delete;
    Transaction &operator=(const Transaction &) = delete;

    void commit()
    {
        m_database.execute("commit");
        m_isCommitted = true;
    }

private:
    SQLiteDatabase &m_database;
    bool m_isCommitted = false;
};

} // namespace

// Where the tables have a file.
struct IVEditingContext::Place {
    DBVolume volume;
    std::string folder; // on the volume; empty for its root
    std::string name;

    std::optional<int64_t> key(SQLiteDatabase &database, int64_t volumeKey) const
    {
        auto rows = database.query(
            "select pk from Thumbnail where path = ? and name = ? and volumeid = ?", folder, name, volumeKey);
        return rows.next() ? std::optional(rows.integer(0)) : std::nullopt;
    }
    void remove(SQLiteDatabase &database, int64_t volumeKey) const
    {
        database.execute(
            "delete from Thumbnail where path = ? and name = ? and volumeid = ?", folder, name, volumeKey);
    }
};

IVEditingContext::IVEditingContext(const fs::path &file)
    : m_file(file)
{
    std::error_code none;
    if (const uintmax_t size = fs::file_size(file, none); !none && size > largestFile)
        CacheDatabase::remove(file);
    open();
    if (!m_isDamaged)
        return;
    CacheDatabase::remove(file);
    m_isDamaged = false;
    open();
}

IVEditingContext::~IVEditingContext()
{
    m_queue.waitUntilDone();
    m_readers.clear();
    m_writer.reset();
    if (m_isDamaged)
        CacheDatabase::remove(m_file);
}

void IVEditingContext::open()
{
    try {
        auto database = std::make_unique<SQLiteDatabase>(CacheDatabase(m_file));
        Transaction transaction(*database);
        createSchema(*database);
        transaction.commit();
        m_writer = std::move(database);
        excludeFromBackups(m_file);
    } catch (const SQLiteError &error) {
        tell(error);
    }
}

void IVEditingContext::tell(const SQLiteError &error) const
{
    if (m_toldFailure.exchange(error.code()) != error.code()) // a full disk fails every time
        qWarning("The thumbnail database fails: %s", error.what());
    if (error.isDamage())
        m_isDamaged = true; // it is not asked any more, and goes at the end
}

IVEditingContext::Place IVEditingContext::placeOf(const fs::path &file) const
{
    const fs::path parent = file.parent_path(); // single files can be mounted too
    const DBVolume volume = m_volumes.volumeOf(parent);
    const std::string folder = volume.relative(parent);
    return {volume, folder == "/" ? "" : folder, file.filename()};
}

// ---- Reading

std::optional<DBThumbnail> IVEditingContext::findWithPath(const fs::path &file) const
{
    if (!m_writer || m_isDamaged)
        return std::nullopt;
    const Place place = placeOf(file);
    try {
        Connection reader = takeReader();
        std::optional<DBThumbnail> found;
        if (auto rows = reader->query(
                "select thumbnail, metadata, tmsCreate, alias from Thumbnail where path = ? and "
                "name = ? and volumeid = (select pk from Volume where volumeUUID = ?)",
                place.folder, place.name, place.volume.volumeUUID);
            rows.next())
            found = {rows.bytes(0), rows.bytes(1), rows.real(2), rows.bytes(3)};
        std::lock_guard lock(m_mutex);
        m_readers.push_back(std::move(reader));
        return found;
    } catch (const SQLiteError &error) {
        tell(error);
        return std::nullopt;
    }
}

IVEditingContext::Connection IVEditingContext::takeReader() const
{
    {
        std::lock_guard lock(m_mutex);
        if (!m_readers.empty()) {
            Connection reader = std::move(m_readers.back());
            m_readers.pop_back();
            return reader;
        }
    }
    return std::make_unique<SQLiteDatabase>(m_file);
}

// ---- Writing

void IVEditingContext::save(const fs::path &file, const DBThumbnail &thumbnail)
{
    enqueue([this, file, thumbnail](SQLiteDatabase &database) {
        const Place place = placeOf(file);
        const int64_t volume = volumeKey(database, place.volume);
        place.remove(database, volume);
        database.execute(
            "insert into Thumbnail (path, name, thumbnail, metadata, tmsCreate, alias, volumeid) values "
            "(?, ?, ?, ?, ?, ?, ?)",
            place.folder, place.name, thumbnail.thumbnail, thumbnail.metadata, thumbnail.tmsCreate,
            thumbnail.alias, volume);
    });
}

void IVEditingContext::moved(const fs::path &from, const fs::path &to)
{
    enqueue([this, from, to](SQLiteDatabase &database) {
        const Place before = placeOf(from);
        const Place after = placeOf(to);
        const int64_t volume = volumeKey(database, before.volume);
        const int64_t newVolume = volumeKey(database, after.volume);
        // Some moves are told twice.
        if (const auto key = before.key(database, volume)) {
            after.remove(database, newVolume);
            database.execute("update Thumbnail set volumeid = ?, path = ?, name = ? where pk = ?", newVolume,
                after.folder, after.name, *key);
        }

        // In case it is a folder: "0" follows "/", so all that lies inside stands between the two.
        const std::string folder = before.folder + '/' + before.name;
        database.execute(
            "update Thumbnail set volumeid = ?, path = ? || cast(substr(cast(path as blob), ?) as "
            "text) where volumeid = ? and (path = ? or (path > ? and path < ?))",
            newVolume, after.folder + '/' + after.name, int64_t(folder.size() + 1), volume, folder,
            folder + '/', folder + '0');
    });
}

void IVEditingContext::keepOnly(
    const fs::path &folder, std::function<std::unordered_set<std::string>()> fileNames)
{
    enqueue([this, folder, fileNames = std::move(fileNames)](SQLiteDatabase &database) {
        const std::unordered_set<std::string> names = fileNames();
        const Place place = placeOf(folder / "any");
        const int64_t volume = volumeKey(database, place.volume);
        std::vector<int64_t> gone;
        // An index answers this. The volume stands behind the picture, which would have to be read.
        auto rows = database.query("select pk, name from Thumbnail where path = ?", place.folder);
        while (rows.next()) {
            if (!names.contains(rows.text(1)))
                gone.push_back(rows.integer(0));
        }
        for (const int64_t key : gone)
            database.execute("delete from Thumbnail where pk = ? and volumeid = ?", key, volume);
    });
}

void IVEditingContext::enqueue(Change change)
{
    if (!m_writer || m_isDamaged)
        return;
    {
        std::lock_guard lock(m_mutex);
        m_changes.push_back(std::move(change));
        if (m_changes.size() > 1)
            return;
    }
    m_queue.addOperation([this](std::stop_token) { writeChanges(); });
}

// What comes in while one batch is written is the next.
void IVEditingContext::writeChanges()
{
    std::vector<Change> changes;
    {
        std::lock_guard lock(m_mutex);
        changes.swap(m_changes);
    }
    try {
        Transaction transaction(*m_writer);
        for (const Change &change : changes)
            change(*m_writer);
        transaction.commit();
    } catch (const SQLiteError &error) {
        tell(error);
    }
}
