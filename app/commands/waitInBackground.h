#pragma once

#include <filesystem>
#include <functional>
#include <vector>

// Does the work on another thread, and then the rest on this one. Windows go on drawing. Keys and clicks
// wait, so that they meet the files as the work leaves them.
//
// When a disk of the files stops answering, the user is told and goes on, and the rest follows if the disk
// ever answers. So neither function may use what the caller owns. The answer is false then.
bool waitInBackground(
    const std::vector<std::filesystem::path> &files, std::function<void()> work,
    std::function<void()> rest = [] {});
