#include "PictureLedger.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include <QDataStream>
#include <QIODevice>

#include "LinkedFolders.h"

namespace fs = std::filesystem;

namespace {

using Entry = PictureLedger::Entry;
using KXImageIO::PictureMark;

// Taking them out of the log waits for the disk.
constexpr int mostChangesInLog = 5000;
constexpr std::chrono::milliseconds shortWhile{100};

QByteArray bytesOf(const Entry &entry)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << entry.file << entry.mark.has_value();
    if (entry.mark)
        stream << qint64(entry.mark->time) << quint64(entry.mark->pixels) << quint64(entry.mark->shape);
    stream << qint64(entry.since) << qint64(entry.picture) << entry.attributes << qint64(entry.besideTime)
           << entry.isBesideOwn << qint64(entry.edited) << quint32(entry.mark ? entry.mark->fraction : 0);
    return bytes;
}

Entry entryOf(const QByteArray &bytes)
{
    QDataStream stream(bytes);
    Entry entry;
    bool isMarked = false;
    stream >> entry.file >> isMarked;
    if (isMarked) {
        qint64 time = 0;
        quint64 pixels = 0, shape = 0;
        stream >> time >> pixels >> shape;
        entry.mark = {.time = time, .pixels = pixels, .shape = shape};
    }
    qint64 since = 0, picture = 0, besideTime = 0, edited = 0;
    quint32 fraction = 0; // earlier versions end before these two
    stream >> since >> picture >> entry.attributes >> besideTime >> entry.isBesideOwn >> edited >> fraction;
    entry.since = since;
    entry.picture = picture;
    entry.besideTime = besideTime;
    entry.edited = edited;
    if (entry.mark)
        entry.mark->fraction = fraction;
    return entry;
}

// ---- Folders have rows too, whose keys end with a slash

bool isFolder(const QByteArray &key)
{
    return key.endsWith('/');
}

// For a picture that isn't at its place any more.
QByteArray keyOfLeft(const QByteArray &key, const Entry &entry)
{
    return key + '/' + QByteArray::number(qint64(entry.picture));
}

QByteArray folderOfKey(const QByteArray &key)
{
    return key.left(key.lastIndexOf('/') + 1);
}

// ---- Traces: what stays the same when others move, copy or save something. Different things may share one.

constexpr uint64_t factor = 0x9e3779b97f4a7c15;
constexpr int64_t traceOfAll = 1; // who opens the database learns of all rows by their traces

int64_t traceOfFolder(const FileState &folder)
{
    return int64_t((folder.identity.inode + factor) * factor ^ uint64_t(folder.identity.birthTime));
}

uint64_t halfTraceOf(uint64_t number)
{
    return number * factor >> 32;
}

// Its first half tells of the pixels alone, the second one of the moment.
int64_t traceOfPicture(const PictureMark &mark)
{
    return int64_t(halfTraceOf(mark.pixels) << 32 | halfTraceOf(uint64_t(mark.time)));
}

std::vector<int64_t> tracesOf(const QByteArray &key, const Entry &entry)
{
    if (isFolder(key))
        return {traceOfFolder(entry.file)};
    std::vector traces{traceOfAll};
    if (entry.mark && entry.mark->time && entry.mark->pixels)
        traces.push_back(traceOfPicture(*entry.mark));
    if (entry.isBesideOwn) // others leave those behind
        traces.push_back(entry.file.origin());
    return traces;
}

} // namespace

struct PictureLedger::Tables {
    using Rows = std::vector<std::pair<QByteArray, Entry>>;

    explicit Tables(const fs::path &file);

    std::optional<Entry> read(const QByteArray &key);
    void write(const QByteArray &key, const Entry &entry, const std::optional<Entry> &before = {});
    void remove(const QByteArray &key);
    void move(const QByteArray &key, const QByteArray &to);
    std::vector<QByteArray> keysWithin(const QByteArray &item);
    bool mayHave(uint64_t half) { return mark(halfTraceOf(half)); } // of a picture's trace
    Rows withTraces(int64_t first, int64_t last);

    Rows takeFolder(const QByteArray &folder);
    void exchange(const QByteArray &folder, const QByteArray &other);
    void noteFolder(const QByteArray &key, const FileState &folder);

    CacheDatabase database;
    // Parsed once, since many thousands follow each other.
    SQLiteDatabase::Rows entry = database.query("select entry from Picture where path = ?");
    SQLiteDatabase::Rows newEntry = database.query("replace into Picture (path, entry) values (?, ?)");
    SQLiteDatabase::Rows newTrace = database.query("insert or ignore into Trace (trace, path) values (?, ?)");
    std::unordered_map<int64_t, QByteArray> folders; // by their traces
    bool isChanging = false; // the last changes aren't committed yet

private:
    void traceAll();
    void learn(int64_t trace, const QByteArray &key);
    void forget(int64_t trace, const QByteArray &key);
    std::vector<bool>::reference mark(uint64_t number) { return m_marks[number * factor >> (64 - markBits)]; }

    static constexpr int markBits = 23;
    // By the traces and keys that there may be: most pictures have no edits, and the database isn't asked.
    std::vector<bool> m_marks = std::vector<bool>(size_t(1) << markBits);
    std::unordered_set<size_t> m_parents; // of all keys, by their hash
};

PictureLedger::Tables::Tables(const fs::path &file)
    : database(file,
        {
            "pragma wal_autocheckpoint = 0",
            "create table if not exists Picture (path blob primary key, entry blob) without rowid",
            "create table if not exists Trace (trace integer, path blob, primary key (trace, path)) "
            "without rowid",
        })
{
    if (!database.query("select 1 from Trace where trace = ?", traceOfAll).next())
        traceAll();
    auto traces = database.query("select trace, path from Trace");
    while (traces.next())
        learn(traces.integer(0), traces.bytes(1));
}

// Earlier versions noted others.
void PictureLedger::Tables::traceAll()
{
    database.execute("begin");
    database.execute("delete from Trace");
    auto rows = database.query("select path, entry from Picture");
    while (rows.next()) {
        for (const int64_t trace : tracesOf(rows.bytes(0), entryOf(rows.bytes(1))))
            database.execute("insert or ignore into Trace (trace, path) values (?, ?)", trace, rows.bytes(0));
    }
    database.execute("commit");
}

void PictureLedger::Tables::learn(int64_t trace, const QByteArray &key)
{
    mark(trace) = mark(uint64_t(trace) >> 32) = mark(uint32_t(trace)) = mark(qHash(key)) = true;
    if (isFolder(key))
        folders[trace] = key;
    QByteArrayView parent = key;
    do
        parent = parent.first(std::max<qsizetype>(parent.lastIndexOf('/'), 0));
    while (m_parents.insert(qHash(parent)).second);
}

void PictureLedger::Tables::forget(int64_t trace, const QByteArray &key)
{
    database.execute("delete from Trace where trace = ? and path = ?", trace, key);
    if (const auto folder = folders.find(trace); folder != folders.end() && folder->second == key)
        folders.erase(folder);
}

std::optional<Entry> PictureLedger::Tables::read(const QByteArray &key)
{
    std::optional<Entry> found;
    if (!mark(qHash(key)))
        return found;
    entry.ask(key);
    while (entry.next()) // to the end, or the database would stay as it is for this connection
        found = entryOf(entry.bytes(0));
    return found;
}

void PictureLedger::Tables::write(
    const QByteArray &key, const Entry &entry, const std::optional<Entry> &before)
{
    newEntry.ask(key, bytesOf(entry));
    newEntry.next();
    std::vector<int64_t> old = before ? tracesOf(key, *before) : std::vector<int64_t>();
    for (const int64_t trace : tracesOf(key, entry)) {
        if (std::erase(old, trace))
            continue;
        newTrace.ask(trace, key);
        newTrace.next();
        learn(trace, key);
    }
    for (const int64_t trace : old)
        forget(trace, key);
}

void PictureLedger::Tables::remove(const QByteArray &key)
{
    const std::optional<Entry> entry = read(key);
    if (!entry)
        return;
    for (const int64_t trace : tracesOf(key, *entry))
        forget(trace, key);
    database.execute("delete from Picture where path = ?", key);
}

void PictureLedger::Tables::move(const QByteArray &key, const QByteArray &to)
{
    const std::optional<Entry> entry = read(key);
    remove(key);
    remove(to);
    if (entry)
        write(to, *entry);
}

std::vector<QByteArray> PictureLedger::Tables::keysWithin(const QByteArray &item)
{
    std::vector<QByteArray> keys;
    if (!mark(qHash(item)) && !m_parents.contains(qHash(item)))
        return keys;
    // Those of what a folder holds begin with its own and a slash, after which comes a zero.
    auto rows = database.query(
        "select path from Picture where path = ? or (path >= ? and path < ?)", item, item + '/', item + '0');
    while (rows.next())
        keys.push_back(rows.bytes(0));
    return keys;
}

PictureLedger::Tables::Rows PictureLedger::Tables::withTraces(int64_t first, int64_t last)
{
    Rows rows;
    if (!mark(first == last ? uint64_t(first) : uint64_t(first) >> 32))
        return rows;
    auto found = database.query(
        "select path, entry from Trace join Picture using (path) where trace between ? and ?", first, last);
    while (found.next())
        rows.emplace_back(found.bytes(0), entryOf(found.bytes(1)));
    return rows;
}

// Without its subfolders.
PictureLedger::Tables::Rows PictureLedger::Tables::takeFolder(const QByteArray &folder)
{
    Rows rows;
    for (const QByteArray &key : keysWithin(folder.chopped(1))) {
        if (folderOfKey(key) != folder)
            continue;
        rows.emplace_back(key.mid(folder.size()), *read(key));
        remove(key);
    }
    return rows;
}

// What may have stood there before isn't lost either.
void PictureLedger::Tables::exchange(const QByteArray &folder, const QByteArray &other)
{
    const Rows rows = takeFolder(folder);
    for (const auto &[name, entry] : takeFolder(other))
        write(folder + name, entry);
    for (const auto &[name, entry] : rows)
        write(other + name, entry);
}

void PictureLedger::Tables::noteFolder(const QByteArray &key, const FileState &folder)
{
    const auto known = folders.find(traceOfFolder(folder));
    if (known != folders.end() && known->second == key)
        return;
    remove(key);
    write(key, {.file = folder});
}

PictureLedger::PictureLedger(fs::path file)
    : m_file(file)
    , m_tables(std::move(file))
{
}

PictureLedger::~PictureLedger()
{
    m_queue.waitUntilDone();
}

// Where it really is, or links would lead to rows of their own.
PictureLedger::Place PictureLedger::placeOf(const fs::path &file) const
{
    const fs::path place = LinkedFolders::resolved(file.parent_path()) / file.filename();
    const DBVolume volume = m_volumes.volumeOf(place);
    return {volume, QByteArray::fromStdString(volume.volumeUUID + ':' + volume.relative(place))};
}

// Empty where nothing would tell it from others.
FileState PictureLedger::folderOf(const fs::path &file, const Place &place) const
{
    const auto folder = place.volume.keepsIdentities ? FileState::ofTarget(file.parent_path()) : std::nullopt;
    return folder && folder->identity.birthTime ? *folder : FileState();
}

// False when its rows were with it.
bool PictureLedger::followFolder(const fs::path &file, const Place &place)
{
    const FileState folder = folderOf(file, place);
    const QByteArray now = folderOfKey(place.key);
    QByteArray before = now;
    use([&](Tables &tables) {
        if (const auto known = tables.folders.find(traceOfFolder(folder)); known != tables.folders.end())
            before = known->second;
    });
    const QByteArray volume = QByteArray::fromStdString(place.volume.volumeUUID + ':');
    if (before == now || !before.startsWith(volume))
        return false;
    // It may be seen at two places: in a snapshot, or mounted twice.
    const auto left = FileState::ofTarget(place.volume.absolute(before.mid(volume.size()).toStdString()));
    if (left && left->isSameFile(folder))
        return false;
    change([&](Tables &tables) { tables.exchange(before, now); });
    return true;
}

std::optional<Entry> PictureLedger::find(const fs::path &file, const FileState &now)
{
    const Place place = placeOf(file);
    std::optional<Entry> entry;
    bool mayFollow = false;
    const auto read = [&](Tables &tables) {
        entry = tables.read(place.key);
        mayFollow = !tables.folders.empty();
    };
    use(read);
    // Where that very file is noted, its folder hasn't been renamed.
    if (mayFollow && !(entry && entry->file.isSameFile(now)) && followFolder(file, place))
        use(read);
    return entry;
}

bool PictureLedger::mayKnow(const PictureMark &mark)
{
    bool mayKnow = false;
    use([&](Tables &tables) {
        mayKnow = mark.time
            && (tables.mayHave(uint64_t(mark.time)) || (mark.pixels && tables.mayHave(mark.pixels)));
    });
    return mayKnow;
}

std::vector<PictureLedger::Relative> PictureLedger::relativesOf(const fs::path &file, const PictureMark &mark)
{
    if (!mark.pixels)
        return {};
    const int64_t trace = traceOfPicture(mark);
    std::vector<Relative> relatives = withTraces(file, trace & ~int64_t(UINT32_MAX), trace | UINT32_MAX);
    std::erase_if(relatives, [&](const Relative &relative) {
        const Entry &entry = relative.entry;
        return entry.isAwaiting() || !entry.mark || entry.mark->pixels != mark.pixels;
    });
    const auto isOfThen = [&](const Relative &relative) { return relative.entry.mark->time == mark.time; };
    if (std::ranges::any_of(relatives, isOfThen))
        std::erase_if(relatives, std::not_fn(isOfThen));
    return relatives;
}

std::vector<PictureLedger::Relative> PictureLedger::relativesOf(const fs::path &file, const FileState &state)
{
    std::vector<Relative> relatives = withTraces(file, state.origin(), state.origin());
    std::erase_if(
        relatives, [&](const Relative &relative) { return !relative.entry.file.isSameFile(state); });
    return relatives;
}

std::vector<PictureLedger::Relative> PictureLedger::withTraces(
    const fs::path &file, int64_t first, int64_t last)
{
    Tables::Rows rows;
    use([&](Tables &tables) { rows = tables.withTraces(first, last); });
    std::vector<Relative> relatives;
    if (rows.empty())
        return relatives;
    const Place own = placeOf(file);
    std::erase_if(rows, [&](const auto &row) { return row.first == own.key; });
    if (rows.empty()) // most often
        return relatives;
    std::vector<DBVolume> volumes{own.volume};
    for (const Volume &volume : VolumeTable::shared().mountedVolumes()) {
        if (volume.device.starts_with('/')) // others may not answer, or be given an identity only now
            volumes.push_back(m_volumes.volumeOf(volume.path));
    }
    for (const auto &[key, entry] : rows) {
        Relative &relative = relatives.emplace_back(entry);
        for (const DBVolume &volume : volumes) {
            const QByteArray start = QByteArray::fromStdString(volume.volumeUUID + ':');
            if (relative.place.empty() && key.startsWith(start))
                relative.place = volume.absolute(key.mid(start.size()).toStdString());
        }
    }
    return relatives;
}

// With a connection of its own: a large folder would hold up all others.
std::vector<fs::path> PictureLedger::changedIn(const fs::path &folder)
{
    const fs::path any = folder / "any";
    const Place place = placeOf(any);
    followFolder(any, place);
    const QByteArray start = folderOfKey(place.key);
    std::vector<fs::path> changed;
    try {
        SQLiteDatabase database(m_file);
        auto rows = database.query(
            "select path, entry from Picture where path > ? and path < ?", start, start.chopped(1) + '0');
        while (rows.next()) {
            const QByteArray key = rows.bytes(0);
            const fs::path file = folder / key.mid(start.size()).toStdString();
            if (folderOfKey(key) != start)
                continue;
            const auto now = FileState::ofTarget(file);
            const Entry entry = entryOf(rows.bytes(1));
            if (now && (*now != entry.file || entry.isAwaiting()))
                changed.push_back(file);
        }
    } catch (const SQLiteError &) { // nobody knows
    }
    return changed;
}

bool PictureLedger::note(const fs::path &file, const std::optional<Entry> &found, const Entry &entry)
{
    const Place place = placeOf(file);
    const FileState folder = folderOf(file, place);
    bool isNoted = true;
    change([&](Tables &tables) {
        isNoted = tables.read(place.key) == found;
        if (!isNoted)
            return;
        // Others may have moved the picture that was noted here. It is found again by its traces.
        const bool isOther = found && found->picture != entry.picture;
        if (isOther && (found->edited || !found->attributes.isEmpty()))
            tables.write(keyOfLeft(place.key, *found), *found);
        tables.write(place.key, entry, found);
        if (folder.identity.birthTime)
            tables.noteFolder(folderOfKey(place.key), folder);
    });
    return isNoted;
}

void PictureLedger::left(const fs::path &file, const Entry &entry)
{
    const QByteArray key = placeOf(file).key;
    change([&](Tables &tables) {
        if (tables.read(key) == entry) // else another one has come
            tables.move(key, keyOfLeft(key, entry));
    });
}

std::optional<Entry> PictureLedger::findLeft(const fs::path &file, const FileState &state)
{
    const QByteArray key = placeOf(file).key;
    std::optional<Entry> found;
    use([&](Tables &tables) {
        for (const QByteArray &left : tables.keysWithin(key)) {
            if (const auto entry = tables.read(left); entry && entry->file.isSameFile(state))
                found = entry;
        }
    });
    return found;
}

void PictureLedger::moved(const fs::path &from, const fs::path &to)
{
    const QByteArray before = placeOf(from).key;
    const QByteArray now = placeOf(to).key;
    if (before == now)
        return;
    // A reader may have found the folder there already, and brought its rows.
    const auto hasFollowed = [&](Tables &tables, const QByteArray &key) {
        const QByteArray folder = folderOfKey(key);
        const auto noted = tables.read(folder);
        const auto found = FileState::ofTarget(to.native() + folder.mid(now.size()).toStdString());
        return noted && found && noted->file.isSameFile(*found);
    };
    change([&](Tables &tables) {
        for (const QByteArray &key : tables.keysWithin(now)) {
            if (key == now || !hasFollowed(tables, key))
                tables.remove(key);
        }
        for (const QByteArray &key : tables.keysWithin(before))
            tables.move(key, now + key.mid(before.size()));
    });
}

void PictureLedger::exchanged(const fs::path &file, const fs::path &other)
{
    const QByteArray keys[] = {placeOf(file).key, placeOf(other).key};
    change([&](Tables &tables) {
        const std::optional<Entry> entries[] = {tables.read(keys[1]), tables.read(keys[0])};
        for (const int i : {0, 1}) {
            tables.remove(keys[i]);
            if (entries[i])
                tables.write(keys[i], *entries[i]);
        }
    });
}

void PictureLedger::forget(const fs::path &item)
{
    const QByteArray place = placeOf(item).key;
    change([&](Tables &tables) {
        for (const QByteArray &key : tables.keysWithin(place))
            tables.remove(key);
    });
}

bool PictureLedger::isFilled()
{
    bool isFilled = true;
    use([&](Tables &tables) {
        auto version = tables.database.query("pragma user_version");
        isFilled = !version.next() || version.integer(0) > 0;
    });
    return isFilled;
}

void PictureLedger::setFilled(bool isFilled)
{
    change([&](Tables &tables) {
        tables.database.execute(isFilled ? "pragma user_version = 1" : "pragma user_version = 0");
    });
}

void PictureLedger::use(const std::function<void(Tables &)> &work)
{
    std::lock_guard lock(m_mutex);
    m_tables.use(work);
}

// Committed together with what comes in meanwhile: one by one, thousands would take more than twice as long.
void PictureLedger::change(const std::function<void(Tables &)> &work)
{
    use([&](Tables &tables) {
        if (!std::exchange(tables.isChanging, true))
            tables.database.execute("begin immediate");
        if (!m_isAwaited.exchange(true))
            m_queue.addOperation([this](std::stop_token) { commitSoon(); });
        work(tables);
        ++m_changes;
    });
}

void PictureLedger::commit()
{
    use([](Tables &tables) {
        if (std::exchange(tables.isChanging, false))
            tables.database.execute("commit");
    });
}

void PictureLedger::commitSoon()
{
    std::this_thread::sleep_for(shortWhile);
    m_isAwaited = false;
    commit();
    if (m_changes < mostChangesInLog)
        return;
    m_changes = 0;
    try {
        SQLiteDatabase(m_file).execute("pragma wal_checkpoint");
    } catch (const SQLiteError &) { // it waits for the next time
    }
}
