#pragma once

#include <filesystem>

#include <sys/types.h>

#include "WorkNote.h"

// A hidden name beside a file's later place, for a file or folder in the making. What still stands there
// vanishes with the object or, when the program is killed or the disk goes before, later.
class UnfinishedItem {
public:
    explicit UnfinishedItem(const std::filesystem::path &place);
    ~UnfinishedItem();
    UnfinishedItem(const UnfinishedItem &) = delete;
    UnfinishedItem &operator=(const UnfinishedItem &) = delete;

    const std::filesystem::path &path() const { return m_path; }

    // Those that nobody works on any more, where their disks are there. May wait for a disk.
    static void removeLeftovers();

private:
    const std::filesystem::path m_path;
    const dev_t m_disk;
    WorkNote m_note;
};
