#include "AccessRights.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "openFiles.h"

namespace fs = std::filesystem;

namespace {

constexpr const char *accessList = "system.posix_acl_access";
constexpr const char *listOfNewFiles = "system.posix_acl_default";
constexpr uint32_t listVersion = POSIX_ACL_XATTR_VERSION;
constexpr uint32_t nobody = uint32_t(ACL_UNDEFINED_ID);

static_assert(std::endian::native == std::endian::little, "as the lists are stored");

bool isLimited(int kind) // by the mask
{
    return kind == ACL_USER || kind == ACL_GROUP_OBJ || kind == ACL_GROUP;
}

} // namespace

AccessRights::Entries AccessRights::ofPermissions(mode_t mode)
{
    const auto rights = [mode](int shift) { return uint16_t(mode >> shift & 7); };
    return {{ACL_USER_OBJ, rights(6), nobody}, {ACL_GROUP_OBJ, rights(3), nobody},
        {ACL_OTHER, rights(0), nobody}};
}

std::optional<AccessRights> AccessRights::of(const fs::path &file)
{
    struct stat status;
    if (stat(file.c_str(), &status))
        return std::nullopt;
    AccessRights result;
    result.m_owner = status.st_uid;
    result.m_group = status.st_gid;
    result.m_entries = ofPermissions(status.st_mode);

    char list[sizeof listVersion + 1000 * sizeof(Entry)]; // no file system takes as many
    const ssize_t size = getxattr(file.c_str(), accessList, list, sizeof list);
    if (size > ssize_t(sizeof listVersion) && !std::memcmp(list, &listVersion, sizeof listVersion)) {
        Entries entries((size - sizeof listVersion) / sizeof(Entry));
        std::memcpy(entries.data(), list + sizeof listVersion, entries.size() * sizeof(Entry));
        // File systems of users may hand out anything.
        if (std::ranges::all_of(result.m_entries,
                [&](const Entry &needed) { return std::ranges::count(entries, needed.kind, &Entry::kind); }))
            result.m_entries = std::move(entries);
    }
    return result;
}

bool AccessRights::write(const fs::path &file, const char *attribute, const Entries &entries)
{
    std::vector<char> list(sizeof listVersion + entries.size() * sizeof(Entry));
    std::memcpy(list.data(), &listVersion, sizeof listVersion);
    std::memcpy(list.data() + sizeof listVersion, entries.data(), entries.size() * sizeof(Entry));
    return !setxattr(file.c_str(), attribute, list.data(), list.size(), 0);
}

// The rights that leave everybody what they had, when the owner or the group is another.
AccessRights::Entries AccessRights::after(uid_t owner, gid_t group) const
{
    Entries entries = m_entries;
    const auto find = [&](int kind) { return std::ranges::find(entries, kind, &Entry::kind); };
    if (const auto mask = find(ACL_MASK); mask != entries.end()) {
        const uint16_t most = mask->rights;
        entries.erase(mask);
        for (Entry &entry : entries) {
            if (isLimited(entry.kind))
                entry.rights &= most;
        }
    }
    Entries added;
    const uint16_t ofOwner = find(ACL_USER_OBJ)->rights;
    const uint16_t ofGroup = find(ACL_GROUP_OBJ)->rights;
    const uint16_t ofOthers = find(ACL_OTHER)->rights;
    if (group != m_group) {
        if (ofGroup != ofOthers)
            added.push_back({ACL_GROUP, ofGroup, m_group});
        find(ACL_GROUP_OBJ)->rights = ofOthers;
    }
    // Often the owner is in the group, which may do more.
    if (owner != m_owner && !(ofGroup & ACL_READ) && ofOwner != ofOthers)
        added.push_back({ACL_USER, ofOwner, m_owner});
    entries.insert(entries.end(), added.begin(), added.end());

    for (Entry &entry : entries) {
        const bool isShared = entry.kind == ACL_GROUP_OBJ
            ? group == m_group && group_member(group)
            : entry.kind == ACL_GROUP && group_member(entry.who);
        if (owner != m_owner && entry.kind != ACL_USER_OBJ && !isShared)
            entry.rights &= ~ACL_WRITE;
    }
    if (entries.size() > 3) {
        uint16_t most = 0;
        for (const Entry &entry : entries)
            most |= isLimited(entry.kind) ? entry.rights : 0;
        entries.push_back({ACL_MASK, most, nobody});
    }
    std::ranges::stable_sort(entries, {}, &Entry::kind);
    return entries;
}

bool AccessRights::giveTo(int file) const
{
    if (fchown(file, m_owner, m_group))
        (void)!fchown(file, -1, m_group);
    struct stat now;
    if (fstat(file, &now))
        return true;
    const Entries entries = after(now.st_uid, now.st_gid);
    const bool isSame = now.st_uid == m_owner && now.st_gid == m_group;
    if (entries.size() > 3 && write(pathOfOpenFile(file), accessList, isSame ? m_entries : entries))
        return true;
    fremovexattr(file, accessList); // that of new files in the folder
    mode_t mode = 0;
    for (const Entry &entry : entries) {
        if (entry.kind == ACL_USER_OBJ || entry.kind == ACL_GROUP_OBJ || entry.kind == ACL_OTHER)
            mode = mode << 3 | (entry.rights & 7);
    }
    (void)!fchmod(file, mode);
    return entries.size() <= 3;
}

void AccessRights::makePrivate(const fs::path &folder)
{
    (void)!chmod(folder.c_str(), 0700);
    write(folder, listOfNewFiles, ofPermissions(0700));
}
