#pragma once

#include <algorithm>
#include <filesystem>

// Whether a path is a folder or lies anywhere in it, by the names alone.
inline bool isInside(const std::filesystem::path &path, const std::filesystem::path &folder)
{
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}
