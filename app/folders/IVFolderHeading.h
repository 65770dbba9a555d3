#pragma once

#include "IVDiskDirectory.h"
#include "IVSpecialDirectory.h"

#include <map>
#include <vector>

// A heading with a list of paths, such as the volumes. Its rows are those of the folders that
// are there. Each joins when its disk has answered, so that a dead one holds up no other.
class IVFolderHeading : public IVSpecialDirectory {
public:
    using IVSpecialDirectory::IVSpecialDirectory;

    // Looks at all of them, also at those that it had before.
    void setPaths(const std::vector<std::filesystem::path> &paths);
    // The innermost of the folders that a path lies in. It is null until its disk has answered.
    std::optional<std::shared_ptr<IVDirectory>> innermost(const std::filesystem::path &path) const;

private:
    // Watches on all folders above one: it comes and goes with each of them.
    using Watches = std::vector<std::shared_ptr<QuarvQueue::Watch>>;
    struct Entry {
        std::shared_ptr<IVDiskDirectory> directory = {};
        bool isMissing = false;
        Watches watches = {};
        std::stop_source question{std::nostopstate};
    };

    void lookAt(const std::filesystem::path &path);
    void listEntries();

    std::vector<std::filesystem::path> m_paths;
    std::map<std::filesystem::path, Entry> m_entries;
};

// The folders that the user keeps at hand. Rows that are dropped among them become places.
class IVBookmarks : public IVFolderHeading {
public:
    using IVFolderHeading::IVFolderHeading;

    bool takesRows(const Paths &rows) const override;
    void insertRows(const Paths &rows, int index) override;
};
