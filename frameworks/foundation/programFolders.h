#pragma once

#include <filesystem>

// Where the program keeps its own files for the user. A folder is made by whoever writes into it.
namespace programFolders {

std::filesystem::path settings();
std::filesystem::path data(); // thumbnails, presets
std::filesystem::path cache(); // what may be deleted at any time

} // namespace programFolders
