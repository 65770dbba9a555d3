#pragma once

#include "FileGroup.h"

#include <filesystem>
#include <optional>
#include <vector>

// What of a file group has to go to a new path, and what is in its way there.
struct TransferPlan {
    using Path = std::filesystem::path;

    struct Clash {
        Path path; // of the namesake, else of a sidecar that isn't the same as the newcomer's
        bool isFolder = false;
        bool isReplaceable = true; // not a sidecar of another picture
    };

    static TransferPlan make(FileGroups &groups, const FileGroup &source, const Path &to, bool isMove);

    FileGroup source;
    Path to;
    FileGroup carried = {}; // the source without sidecars whose like stands there already
    std::vector<Path> spare = {}; // those of them that a move needn't leave behind
    std::vector<FileGroup> inTheWay = {};
    std::optional<Clash> clash = {};
};
