#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include <sys/stat.h>

// Tells whether a file's content was written anew: one of these differs then. Attributes leave them alone.
struct FileVersion {
    int64_t size = 0;
    int64_t seconds = 0; // when it was written last
    int64_t nanoseconds = 0;
    bool operator==(const FileVersion &) const = default;

    // None when there is no such file. Links are followed.
    static std::optional<FileVersion> of(const std::filesystem::path &file)
    {
        struct stat status;
        if (stat(file.c_str(), &status))
            return std::nullopt;
        return FileVersion{status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
    }
};
