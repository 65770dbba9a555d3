#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <stop_token>

// Copies and moves files and folders with everything that belongs to them: attributes, the files "._name" and
// "name.xmp" beside them, and times. A new item appears whole or not at all, and nothing is removed before
// what takes its place stands. Links are copied and moved as links.
//
// Both throw std::filesystem::filesystem_error. Its code says what to tell the user:
// std::errc::operation_canceled after a stop, std::errc::file_exists when something stands at the new path
// that is to be kept. Its path may be a temporary one.
namespace files {

enum class Existing { Keep, Replace };

struct Options {
    Existing existing = Existing::Keep;
    std::stop_token stop;
    std::function<void(double)> progress; // from 0 to 1, on the caller's thread
};

void copy(const std::filesystem::path &from, const std::filesystem::path &to, const Options &options = {});
// Also renames. To another device it copies, compares every byte, and only then removes.
void move(const std::filesystem::path &from, const std::filesystem::path &to, const Options &options = {});
// Deletes a file or an empty folder for good.
void remove(const std::filesystem::path &path);

// The names beside a file that belong to it: "._name" and "name.xmp". Nothing may be there.
std::array<std::filesystem::path, 2> companions(const std::filesystem::path &file);
// Whether one is the other, or holds it. Both may be missing, but not the folders that they are in.
bool areNested(const std::filesystem::path &a, const std::filesystem::path &b);

} // namespace files
