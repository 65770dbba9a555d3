#pragma once

#include "CacheDatabase.h"
#include "DBVolume.h"
#include "FileState.h"
#include "PictureMark.h"
#include "RAOperationQueue.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include <QByteArray>

// What edits stood with which picture when somebody looked last. The attributes of the files are what counts.
// This tells which ones have got lost with their file, and which ones another picture has left behind. It has
// one row a picture, found by its path on its volume; a link has its own. Rows follow a folder that others
// rename. Nothing here throws: without its database the program goes by the attributes alone. Needs a
// VolumeTable; safe to use from any thread.
class PictureLedger {
public:
    struct Entry {
        FileState file = {};
        std::optional<KXImageIO::PictureMark> mark = {}; // none until somebody has read it
        int64_t since = 0; // when the first edits were noted; what is older is no new version of the picture
        int64_t picture = 0; // stays the same through all versions
        QByteArray attributes = {};
        int64_t besideTime = 0; // when "._name" was written, if there was one
        bool isBesideOwn = false; // else it was another picture's
        int64_t edited = 0; // when its edits were changed last, here or where it was copied from
        bool operator==(const Entry &) const = default;

        // It has no edits yet: it looks like a noted picture, which may still leave its place to it.
        bool isAwaiting() const { return !since && !picture; }
    };
    struct Relative {
        Entry entry;
        std::filesystem::path place; // empty where its volume isn't mounted
    };

    explicit PictureLedger(std::filesystem::path file);
    ~PictureLedger();
    PictureLedger(const PictureLedger &) = delete;
    PictureLedger &operator=(const PictureLedger &) = delete;

    // Sooner where what stands there now is known, and was noted.
    std::optional<Entry> find(const std::filesystem::path &file, const FileState &now = {});
    // Whether a picture may be noted that was taken then or has these pixels. It costs next to nothing.
    bool mayKnow(const KXImageIO::PictureMark &mark);
    // Where else the picture of a file has been noted, and the file itself, with what stands beside it.
    // Without one that was taken at the same time, others count: somebody may have set the camera's clock
    // right.
    std::vector<Relative> relativesOf(const std::filesystem::path &file, const KXImageIO::PictureMark &mark);
    std::vector<Relative> relativesOf(const std::filesystem::path &file, const FileState &state);
    // Pictures of a folder whose files are others by now, or were changed, and those that await edits.
    std::vector<std::filesystem::path> changedIn(const std::filesystem::path &folder);
    // False when others have noted something since that was found.
    bool note(const std::filesystem::path &file, const std::optional<Entry> &found, const Entry &entry);

    // Others have moved the noted picture. It is found again by its traces, as often as it was copied before.
    void left(const std::filesystem::path &file, const Entry &entry);
    // The picture whose file was at that place, wherever it is now.
    std::optional<Entry> findLeft(const std::filesystem::path &file, const FileState &state);

    // At once, for whoever has noted all that he wanted to: the program may be killed.
    void commit();

    // To be told by whoever moves or deletes a file or folder for the user, or puts another in its place.
    void moved(const std::filesystem::path &from, const std::filesystem::path &to);
    void forget(const std::filesystem::path &item);
    // The same for two pictures that stand in each other's place by now, or one that does.
    void exchanged(const std::filesystem::path &file, const std::filesystem::path &other);

    // Whether all pictures that were edited in the known folders have been noted, with their marks.
    bool isFilled();
    void setFilled(bool isFilled);

    void volumesChanged() { m_volumes.forget(); }

private:
    struct Tables;
    struct Place {
        DBVolume volume;
        QByteArray key;
    };

    Place placeOf(const std::filesystem::path &file) const;
    FileState folderOf(const std::filesystem::path &file, const Place &place) const;
    bool followFolder(const std::filesystem::path &file, const Place &place);
    std::vector<Relative> withTraces(const std::filesystem::path &file, int64_t first, int64_t last);
    void use(const std::function<void(Tables &)> &work);
    void change(const std::function<void(Tables &)> &work);
    void commitSoon();

    const std::filesystem::path m_file;
    DBVolumes m_volumes;

    std::mutex m_mutex; // guards the tables
    CacheTables<Tables> m_tables;
    std::atomic<int> m_changes = 0; // that stand in the database's log
    std::atomic<bool> m_isAwaited = false; // the next commit

    RAOperationQueue m_queue{1}; // commits
};
