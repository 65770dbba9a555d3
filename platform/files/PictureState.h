#pragma once

#include "FileState.h"

// What a picture is read from, as it stood there at one moment: its file, and the file beside it that has a
// say in its metadata. Whoever reads takes it before, and stores and remembers what was read for this state
// alone.
struct PictureState {
    std::optional<FileState> picture; // links are followed
    std::optional<FileState> sidecar;
    bool operator==(const PictureState &) const = default;

    static PictureState of(const std::filesystem::path &picture);

    size_t number() const; // another one for other contents
    bool isSettled() const { return (!picture || picture->isSettled) && (!sidecar || sidecar->isSettled); }
};
