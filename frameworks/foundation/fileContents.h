#pragma once

#include <filesystem>
#include <optional>

#include <QByteArray>

// All bytes of a file; none when there is no such file. Throws std::filesystem::filesystem_error.
std::optional<QByteArray> fileContents(const std::filesystem::path &file);

// For what comes from outside, where a link may lead anywhere and a pipe never end.
bool isRegularFile(const std::filesystem::path &path); // and no link to one
bool isRealFolder(const std::filesystem::path &path); // the same
// None when it is no such file, or larger.
std::optional<QByteArray> regularFileContents(const std::filesystem::path &file, size_t largest);

// Writes all bytes to an open file, which is named in the error.
void writeBytes(int descriptor, const char *bytes, size_t size, const std::filesystem::path &file);
