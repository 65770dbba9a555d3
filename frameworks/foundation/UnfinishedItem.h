#pragma once

#include <filesystem>

#include "FileDescriptor.h"

// A hidden name beside a file's later place, for a file or folder in the making. What still stands there
// vanishes with the object or, when the program is killed before, at its next start.
class UnfinishedItem {
public:
    explicit UnfinishedItem(const std::filesystem::path &place);
    ~UnfinishedItem();
    UnfinishedItem(const UnfinishedItem &) = delete;
    UnfinishedItem &operator=(const UnfinishedItem &) = delete;

    const std::filesystem::path &path() const { return m_path; }

    // Of programs that have ended. May wait for a disk.
    static void removeLeftovers();

private:
    const std::filesystem::path m_path;
    const std::filesystem::path m_note;
    FileDescriptor m_lock;
};
