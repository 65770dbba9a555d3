#pragma once

#include <filesystem>
#include <map>
#include <optional>

#include <QByteArray>

// The extended attributes that a file system keeps for a file, links followed. Programs may only use names
// that begin with "user."; here they stand without it. All functions throw std::filesystem::filesystem_error.
namespace SystemAttributes {

// False where the file system has none at all.
bool areKept(const std::filesystem::path &file);

// None when the file has no such attribute, or its file system no attributes at all.
std::optional<QByteArray> read(const std::filesystem::path &file, const QByteArray &name);
std::map<QByteArray, QByteArray> readAll(const std::filesystem::path &file);

void write(const std::filesystem::path &file, const QByteArray &name, const QByteArray &value);
// Nothing happens when there is none.
void remove(const std::filesystem::path &file, const QByteArray &name);

} // namespace SystemAttributes
