#pragma once

#include <filesystem>
#include <vector>

// Waits until their devices have these files and folders: content, attributes and names. What has gone since
// is passed over. Throws std::filesystem::filesystem_error.
void flushToDevice(const std::vector<std::filesystem::path> &items);
