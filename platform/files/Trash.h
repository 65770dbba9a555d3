#pragma once

#include <filesystem>

// The desktop's trash. References to what moves there and back follow it, and "._name" and "name.xmp" go
// along. Moving throws std::filesystem::filesystem_error.
namespace Trash {

// Answers where the file or folder is now. Not every volume has a trash.
std::filesystem::path moveToTrash(const std::filesystem::path &path);
// Never over something that stands there.
void restore(const std::filesystem::path &trashed, const std::filesystem::path &path);
// Whether that is where something was put into a trash.
bool contains(const std::filesystem::path &path);

} // namespace Trash
