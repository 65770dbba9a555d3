#pragma once

#include <filesystem>
#include <set>
#include <string>

// Files and folders, by their names and the links that are known. A folder stands for all that it holds.
class FileTrees {
public:
    using Path = std::filesystem::path;

    void add(const Path &path);
    // Only the folder's place: what it holds doesn't count.
    void addFolderItself(const Path &folder);
    // Whether one of them is the path, lies in it, or holds it. No path, no answer but false.
    bool touch(const Path &path) const;

private:
    bool touchName(const Path &path) const;

    std::set<std::string> m_paths; // with a slash at the end, so that "a" holds "a/b" and not "ab"
};
