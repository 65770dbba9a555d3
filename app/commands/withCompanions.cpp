#include "withCompanions.h"

#include "FileGroup.h"

#include <algorithm>
#include <set>

namespace fs = std::filesystem;

std::vector<fs::path> withCompanions(const std::vector<fs::path> &files)
{
    FileGroups groups;
    std::set<fs::path> leaving(files.begin(), files.end());
    const auto isNeeded = [&](const FileGroup::Sidecar &sidecar) {
        return std::ranges::any_of(groups.ownersOf(sidecar.path),
            [&](const fs::path &name) { return !leaving.contains(sidecar.path.parent_path() / name); });
    };
    std::vector<fs::path> all = files;
    try {
        for (const fs::path &file : files) {
            FileGroup group = groups.groupOf(file);
            std::erase_if(group.sidecars, isNeeded);
            std::ranges::copy_if(group.files(), std::back_inserter(all),
                [&](const fs::path &companion) { return leaving.insert(companion).second; });
        }
    } catch (const fs::filesystem_error &) {
        return files;
    }
    return all;
}
