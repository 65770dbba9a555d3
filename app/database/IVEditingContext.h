#pragma once

#include "DBThumbnail.h"
#include "DBVolume.h"
#include "RAOperationQueue.h"
#include "SQLiteDatabase.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// The thumbnail database. Everything in it can be made again, so whatever fails only leaves it without a
// thumbnail: nothing here throws. Files are found by their path on their volume, wherever that is mounted.
// Needs a VolumeTable; safe to use from any thread.
//
// The folders that nobody has seen for longest make room for others.
class IVEditingContext {
public:
    // Without a limit, in bytes, it takes a share of what is free on its disk.
    explicit IVEditingContext(const std::filesystem::path &file, std::optional<int64_t> limit = {});
    // Writes what still waits.
    ~IVEditingContext();
    IVEditingContext(const IVEditingContext &) = delete;
    IVEditingContext &operator=(const IVEditingContext &) = delete;

    std::optional<DBThumbnail> findWithPath(const std::filesystem::path &file);

    // These happen soon, in the background and in this order.
    void save(const std::filesystem::path &file, const DBThumbnail &thumbnail);
    void moved(const std::filesystem::path &from, const std::filesystem::path &to); // a file or a folder
    // Forgets the files of a folder but those with the names that the function answers, in the background
    // too.
    void keepOnly(
        const std::filesystem::path &folder, std::function<std::unordered_set<std::string>()> fileNames);

    void volumesChanged() { m_volumes.forget(); }

private:
    using Connection = std::unique_ptr<SQLiteDatabase>;
    using Change = std::function<void(SQLiteDatabase &)>;
    struct Place;

    Place placeOf(const std::filesystem::path &file) const;
    int64_t limit() const;
    void open();
    void noteSeen(const std::string &folder);
    void enqueue(Change change);
    void writeChanges();
    Connection takeReader() const;
    void tell(const SQLiteError &error) const;

    const std::filesystem::path m_file;
    const std::optional<int64_t> m_limit;
    DBVolumes m_volumes;
    mutable std::atomic<bool> m_isDamaged = false;
    mutable std::atomic<int> m_toldFailure = 0;

    mutable std::mutex m_mutex; // guards the next three
    mutable std::vector<Connection> m_readers; // idle ones; each reading thread takes one
    std::vector<Change> m_changes;
    std::unordered_map<std::string, double> m_seen; // folders, and when that was noted

    Connection m_writer; // none when the file can't be opened; the queue's after that
    RAOperationQueue m_queue{1};
};
