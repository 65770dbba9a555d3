#pragma once

#include <filesystem>
#include <vector>

// The files with all that belongs to them (FileGroup), for other programs that will move them. What a picture
// that stays needs too stays with it. May wait for a disk; where that can't tell, there are only the files.
std::vector<std::filesystem::path> withCompanions(const std::vector<std::filesystem::path> &files);
