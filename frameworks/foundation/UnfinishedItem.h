#pragma once

#include <filesystem>

#include <sys/types.h>

#include <QByteArrayList>

#include "FileState.h"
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

    // To be told before it swaps names with a file. What comes to stand here vanishes only if it is that old
    // version, or still the new one. Another program's gets a name beside the file that users see.
    void willSwap(const std::filesystem::path &file, const FileState &old);

    // To be told after it got its place, and nothing else came here: then nobody has to look.
    void hasLeft() { m_told.clear(); }

    // Those that nobody works on any more, where their disks are there. May wait for a disk.
    static void removeLeftovers();

private:
    const std::filesystem::path m_path;
    const FileDescriptor m_folder; // others may rename it meanwhile
    const dev_t m_disk;
    QByteArrayList m_told; // what the note says; nothing once it has left
    WorkNote m_note;
};
