#pragma once

#include "FileState.h"
#include "WorkNote.h"

#include <functional>
#include <vector>

// What a batch rename has set out to do. If the program is killed meanwhile, a later one can tell where each
// file is.
class RenameNote {
public:
    using Path = std::filesystem::path;

    struct File {
        Path before; // its name when the job began
        Path now;
        Path wanted;
        FileState mark = FileState::of(now);

        bool isRenamed() const { return now.filename() != before; }
    };
    using Files = std::vector<File>;

    RenameNote() = default;
    explicit RenameNote(const Files &files);
    // Before a file, which was there at first, goes anywhere else than wanted.
    void addPlace(const Path &first, const Path &place) const;

    // Offers each job that was left half done, with the files that are still there. May wait for a disk.
    static void takeUpAll(const std::function<void(const Files &files)> &takeUp);

private:
    WorkNote m_note;
};
