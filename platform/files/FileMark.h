#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

class QDataStream;
struct statx;

// Tells a file from a namesake, also after it was renamed or its volume was mounted anew. FileIdentity can't:
// memory cards number their files as they go.
struct FileMark {
    uint64_t inode = 0;
    int64_t birthTime = 0; // 0 where the file system doesn't know
    uint64_t size = 0;
    int64_t modificationTime = 0;

    // Throws std::filesystem::filesystem_error. A symbolic link stands for itself.
    static FileMark of(const std::filesystem::path &path);
    static std::optional<FileMark> read(const std::filesystem::path &path); // none when there is no such file
    static std::optional<FileMark> ofTarget(const std::filesystem::path &path); // the same, links followed
    static FileMark of(const struct statx &status); // needs STATX_BASIC_STATS | STATX_BTIME
    bool isAt(const std::filesystem::path &path) const;
    bool isSameFile(const FileMark &other) const;
    bool hasSameContent(const FileMark &other) const
    {
        return size == other.size && modificationTime == other.modificationTime;
    }
    bool operator==(const FileMark &) const = default;
};

QDataStream &operator<<(QDataStream &stream, const FileMark &mark);
QDataStream &operator>>(QDataStream &stream, FileMark &mark);
