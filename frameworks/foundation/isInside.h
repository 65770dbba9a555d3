#pragma once

#include <algorithm>
#include <filesystem>

// Whether a path is a folder or lies anywhere in it, by the names alone.
inline bool isInside(const std::filesystem::path &path, const std::filesystem::path &folder)
{
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

// Where something stands after a move of itself or of a folder above it.
inline std::filesystem::path afterMove(
    const std::filesystem::path &path, const std::filesystem::path &from, const std::filesystem::path &to)
{
    if (!isInside(path, from))
        return path;
    return to.native() + path.native().substr(from.native().size());
}
