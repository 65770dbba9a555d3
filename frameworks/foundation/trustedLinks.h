#pragma once

#include <filesystem>
#include <vector>

#include "FileDescriptor.h"

// In a shared folder or on a stick, others can put a link to a private file of the user: what he then saves,
// sends or prints would give that away, and what he writes would change it. So a link is followed when it is
// the user's own, the system's, or leads to something of the one who made it, and none leads off a disk that
// others have filled. All that opens pictures and folders comes by here.
namespace trustedLinks {

// Like the system's function of that name, with a descriptor that programs started later don't get. Where a
// link isn't followed, errno is ELOOP.
FileDescriptor open(const std::filesystem::path &path, int flags);

// The same place without links. Throws std::filesystem::filesystem_error, also when nothing is there.
std::filesystem::path resolved(const std::filesystem::path &path);

// Whether somebody else has made it, or brought it on a disk. A link isn't followed.
bool isOfOthers(const std::filesystem::path &item);

// Whoever copies a link makes it his own. True when the copy would be followed to where the link itself
// isn't.
bool gainsTrust(const std::filesystem::path &link, const std::filesystem::path &copy);

// To be told by whoever knows what is mounted: the disks whose owners of files say nothing.
void setDisksOfOthers(std::vector<std::filesystem::path> disks);

} // namespace trustedLinks
