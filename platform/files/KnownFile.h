#pragma once

#include "FileMark.h"

#include <memory>

// A certain file, not whatever has its name by now: the very one that was there, or what this program has
// made of it since, by saving over it or by moving it to another disk. Safe to use from any thread.
class KnownFile {
public:
    explicit KnownFile(const FileMark &mark);

    bool isAt(const std::filesystem::path &path) const;

    // To be told by whoever has put a new version in the place of a file, or moved it by a copy.
    static void succeeded(const FileMark &old, const std::filesystem::path &successor);

private:
    std::shared_ptr<FileMark> m_mark; // of the newest version
};
