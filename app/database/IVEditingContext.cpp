#include "IVEditingContext.h"

#include "CacheDatabase.h"

#include <algorithm>
#include <chrono>
#include <string_view>

#include <sys/xattr.h>

#include <QFile>
#include <QUrl>

namespace fs = std::filesystem;

namespace {

// What the thumbnails of a collection may take of the disk, and always may: those of some 48,000 photos.
constexpr int shareOfDisk = 20;
constexpr int64_t leastLimit = 1 << 30;

constexpr double noteInterval = 600; // seconds
constexpr int schemaVersion = 1;

constexpr const char *schema[] = {
    "create table Volume (pk integer primary key, bsdName varchar, path varchar, volumeUUID varchar)",
    "create table Thumbnail (pk integer primary key, path varchar, name varchar, thumbnail blob, metadata "
    "blob, tmsCreate timestamp, alias blob, volumeid integer)",
    "create index Thumbnail_idx1 on Thumbnail (path)",
    "create index Thumbnail_idx2 on Thumbnail (path, name)",
    "create table Folder (path varchar primary key, seen timestamp)",
    "pragma user_version = 1",
};

int64_t valueOf(SQLiteDatabase &database, const char *sql)
{
    auto row = database.query(sql);
    return row.next() ? row.integer(0) : 0;
}

// A newer version of the program may have written the file: it is used as it is.
void createSchema(SQLiteDatabase &database)
{
    if (valueOf(database, "pragma user_version") >= schemaVersion)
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

// Space that was freed is filled again before the file grows.
int64_t usedBytes(SQLiteDatabase &database)
{
    return (valueOf(database, "pragma page_count") - valueOf(database, "pragma freelist_count"))
        * valueOf(database, "pragma page_size");
}

void removeUnseen(SQLiteDatabase &database, int64_t wanted)
{
    std::vector<std::string> folders;
    auto rows = database.query(
        "select path from Thumbnail left join Folder using (path) group by path order by seen");
    while (rows.next())
        folders.push_back(rows.text(0));
    for (const std::string &folder : folders) {
        std::vector<int64_t> keys;
        auto thumbnails = database.query("select pk from Thumbnail where path = ? order by pk", folder);
        while (thumbnails.next())
            keys.push_back(thumbnails.integer(0));
        for (const int64_t key : keys) {
            if (usedBytes(database) <= wanted)
                return;
            database.execute("delete from Thumbnail where pk = ?", key);
        }
        database.execute("delete from Folder where path = ?", folder);
    }
}

void keepWithin(SQLiteDatabase &database, int64_t limit)
{
    if (usedBytes(database) > limit) {
        Transaction transaction(database);
        removeUnseen(database, limit - limit / 16); // so that the next time is far
        transaction.commit();
    }
    // A disk that fills up gets back what it needs, in portions that hold up nobody.
    if (valueOf(database, "pragma page_count") * valueOf(database, "pragma page_size") > limit)
        database.execute("pragma incremental_vacuum(10000)");
}

double now()
{
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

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

IVEditingContext::IVEditingContext(const fs::path &file, std::optional<int64_t> limit)
    : m_file(file)
    , m_limit(limit)
{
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

int64_t IVEditingContext::limit() const
{
    if (m_limit)
        return *m_limit;
    std::error_code unknown;
    const fs::space_info disk = fs::space(m_file, unknown);
    if (unknown)
        return leastLimit;
    return std::max(leastLimit, int64_t((disk.available + fs::file_size(m_file, unknown)) / shareOfDisk));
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

std::optional<DBThumbnail> IVEditingContext::findWithPath(const fs::path &file)
{
    if (!m_writer || m_isDamaged)
        return std::nullopt;
    const Place place = placeOf(file);
    noteSeen(place.folder);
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

void IVEditingContext::noteSeen(const std::string &folder)
{
    {
        std::lock_guard lock(m_mutex);
        double &noted = m_seen[folder];
        if (now() < noted + noteInterval)
            return;
        noted = now();
    }
    enqueue([folder](SQLiteDatabase &database) {
        database.execute("insert or replace into Folder (path, seen) values (?, ?)", folder, now());
    });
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
        keepWithin(*m_writer, limit());
    } catch (const SQLiteError &error) {
        tell(error);
    }
}
