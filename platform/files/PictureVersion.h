#pragma once

#include "FileVersion.h"
#include "KXFSRef.h"

#include <filesystem>
#include <optional>

// What a picture is read from, as it stood there at one moment: its file, and the file beside it that has a
// say in its metadata. Whoever reads takes it before, and stores and remembers what was read for this version
// alone.
struct PictureVersion {
    struct File {
        FileVersion content;
        FileIdentity identity;
        int64_t changeTime = 0; // in nanoseconds: of attributes as well, so it says little of the content

        static std::optional<File> of(const std::filesystem::path &path); // none when there is none
        bool operator==(const File &other) const
        {
            return content == other.content && identity == other.identity;
        }
    };
    std::optional<File> picture; // links are followed
    std::optional<File> sidecar;
    bool operator==(const PictureVersion &) const = default;

    static PictureVersion of(const std::filesystem::path &picture);

    std::optional<FileVersion> content() const
    {
        return picture ? std::optional(picture->content) : std::nullopt;
    }
    size_t number() const; // another one for other contents
};
