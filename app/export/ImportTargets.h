#pragma once

#include "BatchProcessor.h"
#include "ClaimedNames.h"
#include "FileTransfer.h"
#include "MovedItem.h"

#include <functional>
#include <map>
#include <optional>

// Puts the files of one import into their folders, one after the other, and never asks. What a folder has
// already, under whatever name, stays away, also when other programs have written metadata into it since. All
// else gets a name that no other shot has there, whatever the ending, and the files of one shot stay
// together. Failures are std::filesystem::filesystem_error.
class ImportTargets {
public:
    using Path = std::filesystem::path;

    explicit ImportTargets(BatchProcessor processor)
        : m_processor(std::move(processor))
    {
    }

    struct Dates {
        QDateTime taken; // for the names
        QDateTime made; // of the file
    };
    // For a copy of a file on a camera. Answers where it is now; nothing when it was there already.
    std::optional<MovedItem> place(
        const UnfinishedItem &copy, const Path &file, const Dates &dates, const std::stop_token &stop);
    // The same for a file on a disk, which comes with its companions.
    std::optional<MovedItem> copy(const Path &file, const Dates &dates, const FileTransfer::Options &options);
    void finish(); // waits for the disk

private:
    using Contents = std::multimap<uintmax_t, Path>; // by size
    using Sample = size_t; // files with different ones differ

    std::optional<MovedItem> bring(const FileGroup &source, const Path &file, const Dates &dates,
        const std::stop_token &stop, const std::function<void(const Path &to)> &put);
    std::optional<Path> twinOf(
        const Path &copy, const Path &file, const Dates &dates, const std::stop_token &stop);
    static Sample sampleOf(const Path &file);
    std::optional<Path> savedTwinOf(
        const Path &copy, const std::vector<Path> &folders, const std::stop_token &stop);
    using Times = std::multimap<int64_t, Path>; // by when they were taken, see PictureMark
    const Times &timesIn(const Path &folder, const std::stop_token &stop);
    std::vector<Path> foldersFor(const Path &file, const Dates &dates) const;
    Contents &contentsOf(const Path &folder);
    Path freePath(const Path &file, const FileGroup &source, const QDateTime &date);

    const BatchProcessor m_processor;
    ClaimedNames m_names{Qt::CaseInsensitive}; // the folder may be on a memory card
    qint64 m_nextNumber = 0;
    std::map<std::string, Path> m_shots; // one file of each, where it is now
    std::map<Path, Contents> m_folders;
    std::map<Path, Times> m_times; // of what the folders had before
    std::map<Path, Sample> m_samples; // of those files there that had the size of a new one
    std::optional<FileTransfer> m_transfer{std::in_place}; // until the end
};
