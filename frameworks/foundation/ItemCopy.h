#pragma once

#include <vector>

#include "UnfinishedItem.h"
#include "files.h"

// A copy of a file or folder in the making, under a hidden name beside its later place. It vanishes with the
// object unless it was placed.
class ItemCopy {
public:
    ItemCopy(const std::filesystem::path &to, const files::Options &options);

    const std::filesystem::path &path() const { return m_item.path(); }

    void make(const std::filesystem::path &from);
    // Waits until the device has everything.
    void flush() const;
    // All of it, and then compares every byte with the original.
    void makeSure(const std::filesystem::path &from);
    // Removes what was copied, and nothing that has come since.
    void removeOriginals() const;

private:
    void copyItem(const std::filesystem::path &from, const std::filesystem::path &to);
    void copyFolder(const std::filesystem::path &from, const std::filesystem::path &to);
    void copyFile(const std::filesystem::path &from, const std::filesystem::path &to);
    void copyAttributes(const std::filesystem::path &from, const std::filesystem::path &to);
    void compare(const std::filesystem::path &from, const std::filesystem::path &to);
    void advance(uintmax_t bytes);

    struct Pair {
        std::filesystem::path from;
        std::filesystem::path to;
    };

    const files::Options &m_options;
    const UnfinishedItem m_item;
    std::vector<Pair> m_files;
    std::vector<std::filesystem::path> m_originals; // what a folder holds comes before it
    uintmax_t m_size = 0;
    uintmax_t m_done = 0;
};
