#include "RecordedPaths.h"

#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr int levelsAroundLibrary = 3;
constexpr int deepestRecorded = 32; // each level costs a look at the disk, for each picture that is missing

// The places where a folder may be now, the likeliest first.
std::vector<fs::path> placesOfFolder(const fs::path &folder, const fs::path &library)
{
    std::vector<fs::path> places{folder};
    if (std::distance(folder.begin(), folder.end()) > deepestRecorded)
        return places;
    for (auto first = std::next(folder.begin()); first != folder.end(); ++first) {
        fs::path tail;
        for (auto part = first; part != folder.end(); ++part)
            tail /= *part;
        fs::path base = library;
        for (int level = 0; level <= levelsAroundLibrary; ++level, base = base.parent_path())
            places.push_back(base / tail);
    }
    return places;
}

} // namespace

RecordedPaths::RecordedPaths(fs::path library)
    : m_library(std::move(library))
{
}

fs::path RecordedPaths::find(const fs::path &recorded)
{
    const fs::path path = ("/" / recorded).lexically_normal(); // "C:/…" is none of ours
    const fs::path folder = path.parent_path();
    if (const auto known = m_folders.find(folder); known != m_folders.end())
        return known->second / path.filename();
    for (const fs::path &place : placesOfFolder(folder, m_library)) {
        std::error_code error;
        if (fs::exists(place / path.filename(), error)) {
            m_folders.emplace(folder, place);
            return place / path.filename();
        }
    }
    return path;
}
