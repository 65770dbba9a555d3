#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "FileState.h"
#include "WorkNote.h"

// Takes several files to new names, all of them or none. What it is about to do stands in a file of the
// program. So what a killed program began is finished later, and what a vanished disk kept from being taken
// back is taken back once the disk is there again. Nothing is ever overwritten.
class RenameJournal {
public:
    struct Step {
        std::filesystem::path from;
        std::filesystem::path to; // empty to delete
        FileState file = FileState::of(from);
    };
    using Steps = std::vector<Step>;
    using Taken = std::function<void(const Step &)>; // to be told of each step at once

    // Deletions come last, since they can't be taken back. Throws std::filesystem::filesystem_error.
    void run(const Steps &steps, const Taken &taken = {});

    // Those that nobody works on any more, where their disks are there. May wait for a disk.
    static void finishLeftovers();

private:
    void note(const Steps &steps, bool isTakenBack = false);
    void giveUp(const Steps &steps, size_t done);

    WorkNote m_note;
};
