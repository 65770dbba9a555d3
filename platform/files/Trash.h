#pragma once

#include "FileGroup.h"
#include "WorkNote.h"

// The books of the desktop's trash: where things go, and where they came from. FileTransfer moves them. Paths
// are absolute, and failures are std::filesystem::filesystem_error.
class Trash {
public:
    // That of the folder's volume, so that nothing is copied. Not every volume has one.
    explicit Trash(const std::filesystem::path &folder);

    // Where an item of the folder can go with its companions. From now on they are in the books, and noted
    // for whoever takes up what a killed program has left.
    std::filesystem::path reservePlace(const FileGroup &group, WorkNote &note) const;
    // Brings a file to its place there. On a disk that many write to, others may put a folder of theirs in
    // the trash's place at any time.
    static void take(const std::filesystem::path &file, const std::filesystem::path &place);
    // Strikes out those of a group in the trash that aren't there, or no longer.
    static void forget(const FileGroup &trashed);

    // Notes a group that is about to leave the trash in the same way.
    static void note(const FileGroup &trashed, WorkNote &note);
    // Forgets what was noted by programs that have ended. May wait for a disk.
    static void forgetLeftovers();

    // Whether that is where something was put into a trash.
    static bool contains(const std::filesystem::path &path);
    // The same by the names alone, which asks no disk.
    static bool isInTrash(const std::filesystem::path &path);
    // Whether that folder is a trash, of any user or volume. It asks no disk.
    static bool isTrash(const std::filesystem::path &folder);
    // Whether that place is in the trash of a volume, where others may write beside it.
    static bool isOfVolume(const std::filesystem::path &place);

private:
    bool writeInfo(const std::filesystem::path &trashed, const std::filesystem::path &name) const;

    std::filesystem::path m_trash;
    std::filesystem::path m_folder; // as the books name it
};
