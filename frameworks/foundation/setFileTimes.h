#pragma once

#include <filesystem>

#include <time.h>

// For a file that has just been written and closed, or a link. Where a file system keeps no times, nothing
// happens.
void setFileTimes(const std::filesystem::path &file, const timespec &read, const timespec &written);
