#pragma once

#include <filesystem>
#include <optional>

#include <QByteArray>

#include "FileDescriptor.h"

// Opens a file to read. A pipe or a device might never answer or never end, and is refused like a folder:
// then the descriptor is closed, and errno tells why.
FileDescriptor openRegularFile(const std::filesystem::path &file, int flags = 0);

// All bytes of a file; none when there is no such file. Throws std::filesystem::filesystem_error, also for a
// larger one.
std::optional<QByteArray> fileContents(const std::filesystem::path &file, size_t largest = SIZE_MAX);

// For what comes from outside, where a link may lead anywhere.
bool isRegularFile(const std::filesystem::path &path); // and no link to one
bool isRealFolder(const std::filesystem::path &path); // the same
// None when it is no such file, or larger.
std::optional<QByteArray> regularFileContents(const std::filesystem::path &file, size_t largest);

// Writes all bytes to an open file, which is named in the error.
void writeBytes(int descriptor, const char *bytes, size_t size, const std::filesystem::path &file);
