#pragma once

#include "IVImage.h"
#include "NamePattern.h"

#include <map>
#include <optional>
#include <string>

// Says where the files of one job go, and under which names. A value, of which a task has its own copy.
struct BatchProcessor {
    using Path = std::filesystem::path;

    std::optional<NamePattern> name = {}; // without one, files keep theirs
    std::optional<NamePattern> subfolder = {};
    Path destinationFolder = {}; // without one, each file's own
    std::string extension = {}; // without a dot; without one, files keep theirs

    std::map<std::string, qint64> numbers = {}; // that files have got so far

    // These count on, so they are asked once for each file, in order. The files of one shot (FileGroups)
    // share a number, unless an export gives them one ending. No name hides a file or leaves the folder, and
    // an empty one keeps the old. A subfolder that would leave it throws std::invalid_argument.
    Path nextPathForImage(const IVImage &image); // may read the file
    Path nextPath(const Path &file, const QDateTime &date);
    // The same for whoever counts, from 0.
    Path path(const Path &file, const QDateTime &date, qint64 number) const;

    bool needsDate() const;
    bool countsNames() const { return name && name->countsFiles(); }
};
