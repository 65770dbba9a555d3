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
    // Gives a new copy the edits that the item's own files lack: they could not be saved, or other programs
    // have left them out. Throws std::filesystem::filesystem_error.
    static void completeCopy(const std::filesystem::path &item, const std::filesystem::path &copy);
    static bool holds(const std::filesystem::path &file);

private:
    const std::filesystem::path m_item;
};
