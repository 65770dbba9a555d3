#pragma once

#include <filesystem>
#include <vector>

#include "FileDescriptor.h"
#include "FileMark.h"

// Takes several files to new names, all of them or none. What it is about to do stands in a file of the
// program, so that the next start can finish what a killed program began. Nothing is ever overwritten.
class RenameJournal {
public:
    struct Step {
        std::filesystem::path from;
        std::filesystem::path to; // empty to delete
        FileMark file = FileMark::of(from);
    };
    using Steps = std::vector<Step>;

    RenameJournal() = default;
    ~RenameJournal();

    // Deletions come last, since they can't be taken back. Throws std::filesystem::filesystem_error.
    void run(const Steps &steps);

    // Of programs that have ended. May wait for a disk.
    static void finishLeftovers();

private:
    void note(const Steps &steps);

    std::filesystem::path m_path;
    FileDescriptor m_file;
};
