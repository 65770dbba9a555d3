#pragma once

#include "IVImage.h"
#include "NamePattern.h"

#include <optional>

// Says where the files of one job go, and under which names. A value, of which a task has its own copy.
struct BatchProcessor {
    using Path = std::filesystem::path;

    std::optional<NamePattern> name = {}; // without one, files keep theirs
    std::optional<NamePattern> subfolder = {};
    Path destinationFolder = {}; // without one, each file's own
    std::string extension = {}; // without a dot; without one, files keep theirs

    // These count on, so they are asked once for each file, in order. No name hides a file or leaves the
    // folder, and an empty one keeps the old. A subfolder that would leave it throws std::invalid_argument.
    Path nextPathForImage(const IVImage &image); // may read the file
    Path nextPath(const Path &file, const QDateTime &date);

    bool needsDate() const;
    // When the picture was taken, if it says so. May read the file.
    static QDateTime dateTaken(const IVImage &image);
};
