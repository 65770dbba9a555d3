#pragma once

#include "FileGroup.h"
#include "WorkNote.h"

#include <filesystem>
#include <stop_token>
#include <utility>

// A copy of a file and its edits in the trash, made before a new version takes the file's place. The file
// itself doesn't move, so it is never missing. Where there is no trash, nothing is made.
class TrashedVersion {
public:
    static bool isPossible(const std::filesystem::path &file);

    // Of a file, not a link. Waits until the device has it. Throws std::filesystem::filesystem_error.
    TrashedVersion(const std::filesystem::path &file, const std::stop_token &stop);
    ~TrashedVersion() { remove(m_copy); }
    TrashedVersion(const TrashedVersion &) = delete;
    TrashedVersion &operator=(const TrashedVersion &) = delete;

    // Else it vanishes with this object. Answers where it is; nothing where there is no trash.
    FileGroup keep() { return std::exchange(m_copy, {}); }
    static void remove(const FileGroup &copy);

private:
    FileGroup m_copy;
    WorkNote m_note; // of the place that it has in the trash
};
