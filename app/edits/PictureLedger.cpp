#include "PictureLedger.h"

#include <chrono>
#include <thread>
#include <utility>

#include <QDataStream>
#include <QDebug>
#include <QHash>
#include <QIODevice>

#include "LinkedFolders.h"

namespace fs = std::filesystem;

namespace {

// What happens within it is committed together.
constexpr std::chrono::milliseconds shortWhile{100};
// For a database that can't be opened.
constexpr std::chrono::seconds rest{1};
// Taking them out of the log waits for the disk.
constexpr int mostChangesInLog = 5000;

// What all marks of one file have in common.
int64_t originOf(const FileMark &mark)
{
    return mark.birthTime ? mark.birthTime : int64_t(qHashMulti(0, mark.size, mark.modificationTime));
}

QByteArray bytesOf(const PictureLedger::Entry &entry)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << entry.file << entry.mark.has_value();
    if (entry.mark)
        stream << qint64(entry.mark->time) << quint64(entry.mark->pixels) << quint64(entry.mark->shape);
    stream << qint64(entry.since) << qint64(entry.picture) << entry.attributes << qint64(entry.besideTime)
           << entry.isBesideOwn;
    return bytes;
}

PictureLedger::Entry entryOf(const QByteArray &bytes)
{
    QDataStream stream(bytes);
    PictureLedger::Entry entry;
    bool isMarked = false;
    stream >> entry.file >> isMarked;
    if (isMarked) {
        qint64 time = 0;
        quint64 pixels = 0, shape = 0;
        stream >> time >> pixels >> shape;
        entry.mark = {time, pixels, shape};
    }
    qint64 since = 0, picture = 0, besideTime = 0;
    stream >> since >> picture >> entry.attributes >> besideTime >> entry.isBesideOwn;
    entry.since = since;
    entry.picture = picture;
    entry.besideTime = besideTime;
    return entry;
}

} // namespace

PictureLedger::PictureLedger(fs::path file)
    : m_file(std::move(file))
{
}

PictureLedger::~PictureLedger()
{
    m_queue.cancelAllOperations();
    m_queue.waitUntilDone();
    std::lock_guard lock(m_mutex);
    if (m_isChanging)
        use([this] { m_database->execute("commit"); });
}

// Where it really is, or links would lead to rows of their own.
QByteArray PictureLedger::keyOf(const fs::path &file) const
{
    const fs::path place = LinkedFolders::resolved(file.parent_path()) / file.filename();
    const DBVolume volume = m_volumes.volumeOf(place);
    return QByteArray::fromStdString(volume.volumeUUID + ':' + volume.relative(place));
}

std::optional<PictureLedger::Entry> PictureLedger::find(const fs::path &file)
{
    const QByteArray key = keyOf(file);
    std::optional<Entry> entry;
    std::lock_guard lock(m_mutex);
    use([&] { entry = read(key); });
    return entry;
}

std::optional<fs::path> PictureLedger::placeBefore(const fs::path &file, const FileMark &mark)
{
    std::optional<fs::path> place;
    const int64_t origin = originOf(mark);
    std::unique_lock lock(m_mutex);
    use([] { });
    if (!m_originsBeside.contains(origin))
        return place;
    lock.unlock();
    const DBVolume volume = m_volumes.volumeOf(file);
    const QByteArray start = QByteArray::fromStdString(volume.volumeUUID + ':');
    lock.lock();
    use([&] {
        auto rows = m_database->query("select path, entry from Picture where originBeside = ?", origin);
        while (rows.next()) {
            const QByteArray key = rows.bytes(0);
            if (key.startsWith(start) && entryOf(rows.bytes(1)).file.isSameFile(mark))
                place = volume.path == "/" ? key.mid(start.size()).toStdString()
                                           : volume.path.native() + key.mid(start.size()).toStdString();
        }
    });
    return place;
}

bool PictureLedger::note(const fs::path &file, const std::optional<Entry> &found, const Entry &entry)
{
    const QByteArray key = keyOf(file);
    bool isNoted = true;
    change([&] {
        isNoted = read(key) == found;
        if (isNoted)
            write(key, entry);
    });
    return isNoted;
}

void PictureLedger::moved(const fs::path &from, const fs::path &to)
{
    const QByteArray before = keyOf(from);
    const QByteArray now = keyOf(to);
    if (before == now)
        return;
    change([&] {
        for (const QByteArray &key : keysWithin(now))
            remove(key);
        for (const QByteArray &key : keysWithin(before)) {
            write(now + key.mid(before.size()), *read(key));
            remove(key);
        }
    });
}

void PictureLedger::forget(const fs::path &item)
{
    const QByteArray place = keyOf(item);
    change([&] {
        for (const QByteArray &key : keysWithin(place))
            remove(key);
    });
}

bool PictureLedger::isFilled()
{
    bool isFilled = true;
    std::lock_guard lock(m_mutex);
    use([&] {
        auto version = m_database->query("pragma user_version");
        isFilled = !version.next() || version.integer(0) > 0;
    });
    return isFilled;
}

void PictureLedger::setFilled(bool isFilled)
{
    change([&] { m_database->execute(isFilled ? "pragma user_version = 1" : "pragma user_version = 0"); });
}

// ---- With the mutex

std::vector<QByteArray> PictureLedger::keysWithin(const QByteArray &key)
{
    std::vector<QByteArray> keys;
    // Those of what a folder holds begin with its own and a slash, after which comes a zero.
    auto rows = m_database->query("select path from Picture where path = ? or (path > ? and path < ?)", key,
        key + '/', key + '0');
    while (rows.next())
        keys.push_back(rows.bytes(0));
    return keys;
}

std::optional<PictureLedger::Entry> PictureLedger::read(const QByteArray &key)
{
    std::optional<Entry> entry;
    m_question->ask(key);
    while (m_question->next()) // to the end, or the database would stay as it is for this connection
        entry = entryOf(m_question->bytes(0));
    return entry;
}

void PictureLedger::write(const QByteArray &key, const Entry &entry)
{
    const int64_t origin = entry.isBesideOwn ? originOf(entry.file) : 0;
    if (origin)
        m_originsBeside.insert(origin);
    m_note->ask(key, bytesOf(entry), origin);
    m_note->next();
}

void PictureLedger::remove(const QByteArray &key)
{
    m_database->execute("delete from Picture where path = ?", key);
}

void PictureLedger::change(const std::function<void()> &work)
{
    std::lock_guard lock(m_mutex);
    use([&] {
        if (!m_isChanging) {
            m_database->execute("begin immediate");
            m_isChanging = true;
            m_queue.addOperation([this](const std::stop_token &stop) { commitSoon(stop); });
        }
        work();
        ++m_changes;
    });
}

void PictureLedger::commitSoon(const std::stop_token &stop)
{
    std::unique_lock lock(m_mutex);
    m_pause.wait_for(lock, stop, shortWhile, [] { return false; });
    if (!m_isChanging)
        return;
    use([this] { m_database->execute("commit"); });
    m_isChanging = false;
    if (m_changes < mostChangesInLog)
        return;
    m_changes = 0;
    lock.unlock(); // since the disk may take a while
    try {
        SQLiteDatabase(m_file).execute("pragma wal_checkpoint");
    } catch (const SQLiteError &) { // it waits for the next time
    }
}

// Where it is damaged, it is begun anew: most of it comes back from the attributes. A disk that is full has
// room again some day.
void PictureLedger::use(const std::function<void()> &work)
{
    using std::chrono::steady_clock;
    for (int attempt = 0; attempt < 2 && steady_clock::now() >= m_restsUntil; ++attempt) {
        try {
            if (!m_database)
                open();
            return work();
        } catch (const SQLiteError &error) {
            qWarning() << "The ledger of pictures fails:" << error.what() << error.code();
            const bool isLasting = error.isDamage() ? attempt > 0 : !m_note || attempt > 0;
            if (isLasting)
                m_restsUntil = steady_clock::now() + rest;
            m_question.reset();
            m_note.reset();
            m_database.reset(); // which ends a transaction
            m_isChanging = false;
            if (!error.isDamage())
                return;
            CacheDatabase::remove(m_file);
        }
    }
}

void PictureLedger::open()
{
    m_database.emplace(m_file);
    m_database->execute("pragma wal_autocheckpoint = 0");
    m_database->execute("create table if not exists Picture (path blob primary key, entry blob, "
                        "originBeside integer) without rowid");
    m_database->execute(
        "create index if not exists Beside on Picture (originBeside) where originBeside <> 0");
    m_question = m_database->query("select entry from Picture where path = ?");
    auto origins = m_database->query("select originBeside from Picture where originBeside <> 0");
    while (origins.next())
        m_originsBeside.insert(origins.integer(0));
    m_note = m_database->query("replace into Picture (path, entry, originBeside) values (?, ?, ?)");
}
