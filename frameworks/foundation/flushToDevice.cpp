#include "flushToDevice.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <map>
#include <sys/vfs.h>

#include "FileDescriptor.h"
#include "fileContents.h"
#include "fileError.h"

namespace fs = std::filesystem;

namespace {

// For more, one flush of the whole volume is faster, although it waits for other programs' files too.
constexpr size_t mostFlushedSingly = 32;

void flushOne(const fs::path &path)
{
    const FileDescriptor file(open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (file.isOpen() && fsync(file) && errno != EINVAL)
        throwFileError("Can't write", path);
}

// False where that has no effect: the system doesn't pass it on to file systems in user space.
bool flushVolume(const fs::path &folder)
{
    const FileDescriptor descriptor(open(folder.c_str(), O_RDONLY | O_CLOEXEC));
    struct statfs volume;
    if (fstatfs(descriptor, &volume) || volume.f_type == FUSE_SUPER_MAGIC)
        return false;
    if (syncfs(descriptor))
        throwFileError("Can't write", folder);
    return true;
}

std::vector<fs::path> withContents(const std::vector<fs::path> &items)
{
    std::vector<fs::path> all = items;
    for (const fs::path &item : items) {
        if (isRealFolder(item))
            all.insert(all.end(), fs::recursive_directory_iterator(item), {});
    }
    return all;
}

} // namespace

void flushToDevice(const std::vector<fs::path> &items)
{
    std::map<fs::path, std::vector<fs::path>> byFolder;
    for (const fs::path &item : items)
        byFolder[item.parent_path()].push_back(item);
    for (const auto &[folder, inFolder] : byFolder) {
        if (inFolder.size() > mostFlushedSingly && flushVolume(folder))
            continue;
        const std::vector<fs::path> all = withContents(inFolder);
        if (all.size() > mostFlushedSingly && flushVolume(folder))
            continue;
        for (const fs::path &path : all)
            flushOne(path);
        flushOne(folder / ""); // it may be a link
    }
}
