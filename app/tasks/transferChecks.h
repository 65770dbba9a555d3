#pragma once

#include <cstddef>
#include <filesystem>

// What FileTransfer refuses for reasons that the system has no words for.
enum Refusal { SameFile = 1, Nested, Changed, LeftTrash, OriginalsStay, OtherFile, Gone, DiskIsOut };
// What isn't there may be on a disk that is out, which is told instead.
[[noreturn]] void refuse(Refusal refusal, const std::filesystem::path &path);
[[noreturn]] void refuseTaken(const std::filesystem::path &path);

// Whether anything can be put into the folder or taken out of it. If not, errno tells why.
bool isWritable(const std::filesystem::path &folder);

// These throw std::filesystem::filesystem_error.

// A folder can't go into itself, and replacing the folder that an item comes from would take the item along.
void checkApart(const std::filesystem::path &from, const std::filesystem::path &to);
// Or the move would end with half of a folder gone.
void checkRemovable(const std::filesystem::path &item);
// There is a driver for memory cards that empties a folder when it renames it.
void checkArrivedWhole(
    const std::filesystem::path &from, const std::filesystem::path &to, ptrdiff_t numberCopied);
// The same driver loses a file whose folder is full, and tells so only when that is opened.
void checkIsThere(const std::filesystem::path &file);
ptrdiff_t numberOfItemsIn(const std::filesystem::path &item);

// No rename leads from one mount to another, even on one device.
bool areOnOneMount(const std::filesystem::path &folder, const std::filesystem::path &other);
