#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <vector>

#include <sys/types.h>

// Who may do what with a file: its owner, group, permissions and access list.
class AccessRights {
public:
    // None when there is no such file. Links are followed.
    static std::optional<AccessRights> of(const std::filesystem::path &file);

    // Gives them to a new version of the file that the user has open, as far as the file system has them.
    //
    // Only the administrator can keep another owner, and only a member the group. Who read the old version by
    // being one of those reads the new one by its access list. Nobody else may write to a file that is the
    // user's now, but the groups that the user is in, and it runs as nobody but its caller.
    //
    // False where that takes an access list and the file system has none: the old group or owner may be
    // locked out.
    bool giveTo(int file) const;

    // What is made in the folder from now on is the user's alone.
    static void makePrivate(const std::filesystem::path &folder);

private:
    // As the system hands out access lists.
    struct Entry {
        uint16_t kind;
        uint16_t rights;
        uint32_t who;
    };
    using Entries = std::vector<Entry>;

    static Entries ofPermissions(mode_t mode);
    static bool write(const std::filesystem::path &file, const char *attribute, const Entries &entries);
    Entries after(uid_t owner, gid_t group) const;

    uid_t m_owner = 0;
    gid_t m_group = 0;
    Entries m_entries; // those for the owner, the group and all others, and more if there is a list
};
