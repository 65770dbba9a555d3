#pragma once

#include <filesystem>
#include <functional>
#include <string>

// Renames a file or folder, but never over something that stands there: the error is std::errc::file_exists
// then. Throws std::filesystem::filesystem_error.
void renameToFree(const std::filesystem::path &from, const std::filesystem::path &to);

// Whether anything has the name, be it a link to nowhere. Throws std::filesystem::filesystem_error where that
// can't be told.
bool isTaken(const std::filesystem::path &path);
// The same before a question to the user. Whoever writes there will tell what is wrong with the place.
bool isKnownToBeTaken(const std::filesystem::path &path);

// A hidden name beside a file. By chance alone, nothing else uses it.
std::filesystem::path hiddenSibling(const std::filesystem::path &file);
bool isHiddenSibling(const std::filesystem::path &path); // it has such a name

// "name 7.jpg". A long name makes room for its number.
std::filesystem::path numberedPath(const std::filesystem::path &path, int number);

// The path itself, or the first free one of "name 1.jpg", "name 2.jpg" … "name 99.jpg"; empty when all are
// taken. Nothing keeps the name, so whoever uses it must still not overwrite.
std::filesystem::path checkForAvailablePath(const std::filesystem::path &path,
    const std::function<bool(const std::filesystem::path &)> &isUsed = isTaken);

// A name, or part of one, cut between two letters to at most so many bytes.
std::string shortened(const std::string &name, size_t size);
