#include "LinkedFolders.h"

#include <map>
#include <mutex>

namespace fs = std::filesystem;

namespace {

struct Register {
    std::mutex mutex;
    std::map<fs::path, fs::path> folders;

    static Register &shared()
    {
        // It never ends: a dead disk may answer a worker while the process does.
        static Register &folders = *new Register;
        return folders;
    }
};

} // namespace

void LinkedFolders::found(const fs::path &folder, const fs::path &real)
{
    Register &links = Register::shared();
    std::lock_guard lock(links.mutex);
    if (folder == real)
        links.folders.erase(folder);
    else
        links.folders[folder] = real;
}

fs::path LinkedFolders::resolved(const fs::path &path)
{
    Register &links = Register::shared();
    std::lock_guard lock(links.mutex);
    if (links.folders.empty())
        return path;
    fs::path inside;
    for (fs::path folder = path; folder.has_relative_path(); folder = folder.parent_path()) {
        if (const auto link = links.folders.find(folder); link != links.folders.end())
            return inside.empty() ? link->second : link->second / inside;
        inside = inside.empty() ? folder.filename() : folder.filename() / inside;
    }
    return path;
}
