#pragma once

#include <filesystem>

// Where the program keeps its own files for the user.
namespace programFolders {

std::filesystem::path settings();
std::filesystem::path data(); // presets, journals
std::filesystem::path cache(); // what may be deleted at any time

// Makes those that are missing. Nobody but the user sees what is in them. Called before anything is written.
void makePrivate();

} // namespace programFolders
