#pragma once

#include <filesystem>

// Which files and folders were found to be reached through links, for whoever compares paths and can't wait
// for a disk. Safe to use from any thread.
namespace LinkedFolders {

// To be told by whoever reads a folder, or looks at a file: where it really is.
void found(const std::filesystem::path &folder, const std::filesystem::path &real);

// The same place without the links that are known. Asks no disk.
std::filesystem::path resolved(const std::filesystem::path &path);

} // namespace LinkedFolders
