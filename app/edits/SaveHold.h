#pragma once

#include <filesystem>

// While a file or folder is on its way, an edit saved to it would stay behind. This saves what waits, and
// keeps later edits in memory until it ends. May wait for the disk.
class SaveHold {
public:
    explicit SaveHold(const std::filesystem::path &item);
    ~SaveHold();
    SaveHold(const SaveHold &) = delete;
    SaveHold &operator=(const SaveHold &) = delete;

    // Only the first half, for whoever copies.
    static void saveWhatWaits(const std::filesystem::path &item);
    static bool holds(const std::filesystem::path &file);

private:
    const std::filesystem::path m_item;
};
