#pragma once

#include <cerrno>
#include <filesystem>

// Throws what the last system call left in errno.
[[noreturn]] inline void throwFileError(const char *what, const std::filesystem::path &file)
{
    throw std::filesystem::filesystem_error(what, file, std::error_code(errno, std::generic_category()));
}
