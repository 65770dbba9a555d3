#pragma once

#include <filesystem>
#include <optional>

#include <QByteArray>

// All bytes of a file; none when there is no such file. Throws std::filesystem::filesystem_error.
std::optional<QByteArray> fileContents(const std::filesystem::path &file);

// Writes all bytes to an open file, which is named in the error.
void writeBytes(int descriptor, const char *bytes, size_t size, const std::filesystem::path &file);
