#pragma once

#include "CacheDatabase.h"
#include "DBVolume.h"
#include "FileMark.h"
#include "PictureMark.h"
#include "RAOperationQueue.h"

#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <unordered_set>
#include <vector>

#include <QByteArray>

// What edits stood with which picture when somebody looked last. The attributes of the files are what counts.
// This tells which ones have got lost with their file, and which ones another picture has left behind. It has
// one row a picture, found by its path on its volume; a link has its own. Nothing here throws: without its
// database the program goes by the attributes alone. Needs a VolumeTable; safe to use from any thread.
class PictureLedger {
public:
    struct Entry {
        FileMark file = {};
        std::optional<KXImageIO::PictureMark> mark = {}; // none until somebody has read it
        int64_t since = 0; // when the first edits were noted; what is older is no new version of the picture
        int64_t picture = 0; // stays the same through all versions
        QByteArray attributes = {};
        int64_t besideTime = 0; // when "._name" was written, if there was one
        bool isBesideOwn = false; // else it was another picture's
        bool operator==(const Entry &) const = default;
    };

    explicit PictureLedger(std::filesystem::path file);
    ~PictureLedger();
    PictureLedger(const PictureLedger &) = delete;
    PictureLedger &operator=(const PictureLedger &) = delete;

    std::optional<Entry> find(const std::filesystem::path &file);
    // Where a file was that is found here now, if its attributes stood beside it: other programs leave those
    // behind.
    std::optional<std::filesystem::path> placeBefore(
        const std::filesystem::path &file, const FileMark &mark);
    // False when others have noted something since that was found.
    bool note(const std::filesystem::path &file, const std::optional<Entry> &found, const Entry &entry);

    // To be told by whoever moves or deletes a file or folder for the user, or puts another in its place.
    void moved(const std::filesystem::path &from, const std::filesystem::path &to);
    void forget(const std::filesystem::path &item);

    // Whether all pictures that were edited in the known folders have been noted, with their marks.
    bool isFilled();
    void setFilled(bool isFilled);

    void volumesChanged() { m_volumes.forget(); }

private:
    QByteArray keyOf(const std::filesystem::path &file) const;
    std::vector<QByteArray> keysWithin(const QByteArray &key);
    std::optional<Entry> read(const QByteArray &key);
    void write(const QByteArray &key, const Entry &entry);
    void remove(const QByteArray &key);

    void use(const std::function<void()> &work);
    void open();
    void change(const std::function<void()> &work);
    void commitSoon(const std::stop_token &stop);

    const std::filesystem::path m_file;
    DBVolumes m_volumes;

    std::mutex m_mutex; // guards the rest but the queue
    std::optional<CacheDatabase> m_database;
    std::optional<SQLiteDatabase::Rows> m_question; // parsed once, since many thousands follow each other
    std::optional<SQLiteDatabase::Rows> m_note;
    std::unordered_set<int64_t> m_originsBeside; // of files whose attributes stand beside them
    std::chrono::steady_clock::time_point m_restsUntil; // after it has failed
    bool m_isChanging = false; // the last changes aren't committed yet
    int m_changes = 0; // that stand in the database's log
    std::condition_variable_any m_pause;

    RAOperationQueue m_queue{1}; // commits
};
