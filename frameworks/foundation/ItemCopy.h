#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>
#include <vector>

#include <sys/stat.h>

#include "FileDescriptor.h"

// Copies a file, link or folder with its attributes, "._name" and times. A link of somebody else's that leads
// out of the folder isn't copied: as the user's own it would be followed to his private files. Where it
// fails, what it has made so far stays: copy into an UnfinishedItem. Throws
// std::filesystem::filesystem_error, after a stop with std::errc::operation_canceled.
class ItemCopy {
public:
    using Progress = std::function<void(double)>; // from 0 to 1, on the caller's thread

    explicit ItemCopy(const std::stop_token &stop = {}, const Progress &progress = {});

    void make(const std::filesystem::path &from, const std::filesystem::path &to);
    // The same, and all of it or nothing. Unless both share their bytes, it then waits until the device has
    // the copy, and compares every byte with the original.
    void makeSure(const std::filesystem::path &from, const std::filesystem::path &to);

    // Of two files. The second is read from its device, not from memory.
    bool haveSameBytes(const std::filesystem::path &from, const std::filesystem::path &to);

    // Whether any of the files, or their attributes, changed after it was read.
    bool hasAnOriginalChanged() const;
    // Removes the originals, but none that has changed or come since. False when some stay.
    bool removeOriginals() const;

private:
    struct Original {
        std::filesystem::path path;
        struct stat status;
        bool hadAttributesBeside = false;

        // Looks for it in its folder, which may be open.
        bool hasChanged(const std::filesystem::path &file, bool afterRemovals) const;
    };
    struct Pair {
        std::filesystem::path from;
        std::filesystem::path to;
    };

    void copyItem(const std::filesystem::path &from, const std::filesystem::path &to);
    // These answer the open copy, for what is still to be given to it.
    FileDescriptor copyFolder(const std::filesystem::path &from, const std::filesystem::path &to);
    FileDescriptor copyFile(const std::filesystem::path &from, const std::filesystem::path &to);
    void copyAttributes(const std::filesystem::path &from, const std::filesystem::path &to, int copy,
        bool hasAttributesBeside);
    void copyAttributesBeside(const std::filesystem::path &from, const std::filesystem::path &to, int copy);
    void advance(uintmax_t bytes);

    std::stop_token m_stop;
    Progress m_progress;
    FileDescriptor m_outermost; // of the folders that are being made
    std::filesystem::path m_folder; // that is being copied, by its own path
    int m_level = 0; // how many folders around it are copied as well
    bool m_mayLeaveOut = false; // links of others
    std::vector<Pair> m_files;
    std::vector<Original> m_originals; // what a folder holds before it, "._name" right after its file
    uintmax_t m_size = 0;
    uintmax_t m_done = 0;
};
