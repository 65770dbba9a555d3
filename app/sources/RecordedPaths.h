#pragma once

#include <filesystem>
#include <map>

// Finds the files whose paths a library has noted on another system, or before it was moved.
class RecordedPaths {
public:
    // Of the folder that is, or holds, the library.
    explicit RecordedPaths(std::filesystem::path library);

    // Where the path leads if a file is there, else the longest tail of it that lies in the library or near
    // it. A file's name alone is too little: cameras repeat theirs. Always absolute and plain.
    std::filesystem::path find(const std::filesystem::path &recorded);

private:
    const std::filesystem::path m_library;
    std::map<std::filesystem::path, std::filesystem::path> m_folders; // where the recorded ones were found
};
