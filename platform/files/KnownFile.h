#pragma once

#include "FileState.h"

#include <memory>
#include <vector>

// A certain file, not whatever has its name by now: the very one that was there, or what this program has
// made of it since, by saving over it or by moving it to another disk. Safe to use from any thread.
class KnownFile {
public:
    explicit KnownFile(const FileState &mark);

    bool isAt(const std::filesystem::path &path) const;

    // To be told by whoever has put a new version in the place of a file, or moved it by a copy.
    static void succeeded(const FileState &old, const std::filesystem::path &successor);

private:
    // Files that were made in one go may look alike, so a successor may be another's.
    std::shared_ptr<std::vector<FileState>> m_versions;
};
