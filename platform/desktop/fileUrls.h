#pragma once

#include <filesystem>
#include <vector>

class QMimeData;
class QUrl;

// Files as other programs take them, on the clipboard and in drags.

// Names are bytes, and not all of them are text.
QUrl urlOf(const std::filesystem::path &file);
// Empty for what is no file.
std::filesystem::path fileOf(const QUrl &url);

// Whoever pastes files that were cut moves them.
enum class FileIntent { Copy, Cut };
QMimeData *dataOfFiles(const std::vector<std::filesystem::path> &files, FileIntent intent = FileIntent::Copy);

// A property of data whose URLs are for other programs: those that hold for this one.
constexpr char ownUrls[] = "ownUrls";

// The files among the data, each once; what lies elsewhere is left out.
std::vector<std::filesystem::path> filesOf(const QMimeData &data);
bool hasFiles(const QMimeData &data);
FileIntent intentOf(const QMimeData &data);
