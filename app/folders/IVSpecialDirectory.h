#pragma once

#include "IVDirectory.h"

#include <map>
#include <vector>

// A heading of the sidebar: no folder on a disk, but a list of paths. Its subfolders are those of them that
// are there. Each joins when its disk has answered, so that a dead one holds up no other.
class IVSpecialDirectory : public IVDirectory {
public:
    IVSpecialDirectory(IVDirectoryRoot &root, std::filesystem::path path, QString name);

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return m_name; }
    bool isRenameAllowed() const override { return false; }
    bool isMoveToTrashAllowed() const override { return false; }

    // Looks at all of them, also at those that it had before.
    void setPaths(const std::vector<std::filesystem::path> &paths);
    // The innermost of the folders that a path lies in. It is null until its disk has answered.
    std::optional<std::shared_ptr<IVDirectory>> innermost(const std::filesystem::path &path) const;

private:
    struct Entry {
        std::shared_ptr<IVDirectory> directory = {};
        bool isMissing = false;
        std::shared_ptr<QuarvQueue::Watch> watch =
            {}; // of the folder above, which tells when it comes or goes
        std::stop_source question{std::nostopstate};
    };

    void lookAt(const std::filesystem::path &path);
    void listEntries();

    const std::filesystem::path m_path;
    const QString m_name;
    std::vector<std::filesystem::path> m_paths;
    std::map<std::filesystem::path, Entry> m_entries;
};
