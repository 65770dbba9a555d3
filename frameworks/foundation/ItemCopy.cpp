#include "ItemCopy.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <memory>
#include <optional>
#include <set>
#include <string_view>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <utility>

#include <linux/fs.h>

#include "AppleDouble.h"
#include "AttributeNames.h"
#include "SystemAttributes.h"
#include "fileContents.h"
#include "fileError.h"
#include "flushToDevice.h"
#include "freeNames.h"
#include "openFiles.h"
#include "setFileTimes.h"
#include "trustedLinks.h"

namespace fs = std::filesystem;

namespace {

constexpr size_t blockSize = 4 << 20;

struct stat statusOf(const fs::path &path)
{
    struct stat status;
    if (lstat(path.c_str(), &status))
        throwFileError("Can't read", path);
    return status;
}

uintmax_t sizeOf(const fs::path &path)
{
    const struct stat status = statusOf(path);
    uintmax_t size = S_ISREG(status.st_mode) ? status.st_size : 0;
    if (S_ISDIR(status.st_mode)) {
        for (const fs::directory_entry &entry : fs::directory_iterator(path))
            size += sizeOf(entry);
    }
    return size;
}

FileDescriptor opened(const fs::path &path, int flags, mode_t mode = 0)
{
    FileDescriptor descriptor(open(path.c_str(), flags | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, mode));
    // Another program, such as a file server, has a lease on it and is giving that up.
    if (!descriptor.isOpen() && errno == EWOULDBLOCK)
        descriptor = FileDescriptor(open(path.c_str(), flags | O_NOFOLLOW | O_CLOEXEC, mode));
    if (!descriptor.isOpen())
        throwFileError(flags & O_CREAT ? "Can't write" : "Can't read", path);
    return descriptor;
}

// A large file gets its name when it is whole, where the file system can do that: nothing stays of it when
// the program is killed. For a small one, that would take longer than its bytes.
class NewFile {
public:
    NewFile(const fs::path &path, mode_t mode, size_t size)
        : m_path(path)
        , m_file(size > blockSize ? open(path.parent_path().c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, mode)
                                  : -1)
        , m_hasName(!m_file.isOpen())
    {
        if (m_hasName)
            m_file = opened(path, O_WRONLY | O_CREAT | O_EXCL, mode);
    }

    operator int() const { return m_file; }

    FileDescriptor giveName()
    {
        const fs::path file = pathOfOpenFile(m_file);
        if (!m_hasName && linkat(AT_FDCWD, file.c_str(), AT_FDCWD, m_path.c_str(), AT_SYMLINK_FOLLOW))
            throwFileError("Can't write", m_path);
        return std::move(m_file);
    }

private:
    const fs::path m_path;
    FileDescriptor m_file;
    const bool m_hasName;
};

// What was somebody else's belongs to the user now, and only he writes to it.
mode_t permissionsOfCopy(const struct stat &original)
{
    return original.st_mode & (original.st_uid == geteuid() ? 0777 : 0755);
}

// The file "._name" goes with the file it belongs to.
bool belongsToAnother(const fs::path &path)
{
    const fs::path file = AppleDouble::fileOf(path);
    return !file.empty() && isRegularFile(path) && isTaken(file);
}

// No larger than needed: the system takes longer to hand out a large one than to copy a small picture.
class Block {
public:
    explicit Block(off_t bytesToCome)
        : m_capacity(std::clamp<off_t>(bytesToCome, 16 << 10, blockSize))
        , m_bytes(std::make_unique_for_overwrite<char[]>(m_capacity))
    {
    }

    // Fills it unless the file ends.
    std::string_view readFrom(int descriptor, const fs::path &path)
    {
        size_t size = 0;
        while (size < m_capacity) {
            const ssize_t count = read(descriptor, m_bytes.get() + size, m_capacity - size);
            if (count < 0)
                throwFileError("Can't read", path);
            if (count == 0)
                break;
            size += count;
        }
        return {m_bytes.get(), size};
    }

private:
    const size_t m_capacity;
    const std::unique_ptr<char[]> m_bytes;
};

// Up at first, then only down: links on the way could make a later ".." lead anywhere.
bool leadsOut(const fs::path &target, int levels)
{
    bool goesDown = false;
    for (const fs::path &name : target) {
        if (name == ".." && (goesDown || --levels < 0))
            return true;
        goesDown |= name != "..";
    }
    return target.is_absolute();
}

// They take no room, of whatever size, and shall take none in the copy.
bool hasMostlyHoles(int file, const struct stat &status)
{
    if (status.st_size <= off_t(blockSize) || status.st_blocks >= status.st_size / 1024)
        return false;
    const bool hasHole = lseek(file, 0, SEEK_HOLE) < status.st_size; // some file systems count no blocks
    lseek(file, 0, SEEK_SET);
    return hasHole;
}

bool isZero(std::string_view bytes)
{
    return bytes.front() == 0 && bytes.substr(1) == bytes.substr(0, bytes.size() - 1);
}

} // namespace

ItemCopy::ItemCopy(const std::stop_token &stop, const Progress &progress)
    : m_stop(stop)
    , m_progress(progress)
{
}

void ItemCopy::make(const fs::path &from, const fs::path &to)
{
    m_size += m_progress ? sizeOf(from) : 0;
    m_mayLeaveOut = true;
    m_outermost = FileDescriptor();
    m_level = 0;
    m_folder = from.parent_path();
    copyItem(from, to);
}

void ItemCopy::makeSure(const fs::path &from, const fs::path &to)
{
    m_size += 2 * sizeOf(from);
    m_files.clear();
    m_mayLeaveOut = false;
    m_outermost = FileDescriptor();
    m_level = 0;
    m_folder = from.parent_path();
    copyItem(from, to);
    if (m_files.empty())
        return;
    flushToDevice({to, AppleDouble::pathFor(to)});
    for (const auto &[original, copy] : m_files) {
        if (!haveSameBytes(original, copy))
            throw fs::filesystem_error(
                "The copy differs from", original, make_error_code(std::errc::io_error));
    }
}

bool ItemCopy::Original::hasChanged(const fs::path &file, bool afterRemovals) const
{
    struct stat now;
    if (lstat(file.c_str(), &now) || now.st_dev != status.st_dev || now.st_ino != status.st_ino)
        return true;
    if (S_ISDIR(now.st_mode))
        return false; // it can't be removed while something new is in it
    const auto differ = [](const timespec &a, const timespec &b) {
        return a.tv_sec != b.tv_sec || a.tv_nsec != b.tv_nsec;
    };
    // Losing another of its names counts as a change of a file's attributes.
    const bool mayHaveLostAName = afterRemovals && status.st_nlink > 1;
    return now.st_size != status.st_size || differ(now.st_mtim, status.st_mtim)
        || (!mayHaveLostAName && differ(now.st_ctim, status.st_ctim))
        || (!hadAttributesBeside && S_ISREG(now.st_mode) && isRegularFile(AppleDouble::pathFor(file)));
}

bool ItemCopy::hasAnOriginalChanged() const
{
    return std::ranges::any_of(
        m_originals, [](const Original &original) { return original.hasChanged(original.path, false); });
}

bool ItemCopy::removeOriginals() const
{
    std::error_code error;
    for (auto original = m_originals.begin(); original != m_originals.end();) {
        const auto end = original + (original->hadAttributesBeside ? 2 : 1);
        const OpenFolder folder(original->path.parent_path());
        const auto hasChanged = [&](const Original &file) {
            return file.hasChanged(folder / file.path.filename(), true);
        };
        if (std::none_of(original, end, hasChanged)) {
            std::for_each(original, end,
                [&](const Original &file) { fs::remove(folder / file.path.filename(), error); });
        }
        original = end;
    }
    return std::ranges::none_of(m_originals, isTaken, &Original::path);
}

void ItemCopy::copyItem(const fs::path &from, const fs::path &to)
{
    const struct stat original = statusOf(from);
    if (S_ISLNK(original.st_mode) && leadsOut(fs::read_symlink(from), m_level - 1)
        && trustedLinks::gainsTrust(from, to)) {
        if (m_mayLeaveOut && m_level > 0)
            return;
        errno = ELOOP;
        throwFileError("Can't copy", from);
    }
    const fs::path beside = AppleDouble::pathFor(from);
    std::optional<Original> attributes;
    if (!S_ISLNK(original.st_mode) && isRegularFile(beside))
        attributes = {m_folder / beside.filename(), statusOf(beside)};
    if (S_ISLNK(original.st_mode)) {
        fs::copy_symlink(from, to);
    } else {
        if (!S_ISDIR(original.st_mode) && !S_ISREG(original.st_mode))
            throw fs::filesystem_error("Can't copy", from, make_error_code(std::errc::not_supported));
        const FileDescriptor copy = S_ISDIR(original.st_mode) ? copyFolder(from, to) : copyFile(from, to);
        copyAttributes(from, to, copy, attributes.has_value());
        // As far as the file system has them.
        (void)!fchmod(copy, permissionsOfCopy(original));
    }
    setFileTimes(to, original.st_atim, original.st_mtim);
    m_originals.push_back({m_folder / from.filename(), original, attributes.has_value()});
    if (attributes)
        m_originals.push_back(*attributes);
}

FileDescriptor ItemCopy::copyFolder(const fs::path &from, const fs::path &to)
{
    if (mkdir(to.c_str(), 0700))
        throwFileError("Can't write", to);
    FileDescriptor folder = opened(to, O_RDONLY | O_DIRECTORY);
    // Others may put something else in the place of the outermost folder, but not into it.
    const bool isOutermost = !m_outermost.isOpen();
    if (isOutermost)
        m_outermost = FileDescriptor(fcntl(folder, F_DUPFD_CLOEXEC, 0));
    const fs::path inside = isOutermost ? pathOfOpenFile(m_outermost) : to;
    // Nor is anything copied, and then removed, that a link in the original's place leads to.
    const FileDescriptor original = opened(from, O_RDONLY | O_DIRECTORY);
    const fs::path outer = std::exchange(m_folder, m_folder / from.filename());
    ++m_level;
    for (const fs::directory_entry &entry : fs::directory_iterator(pathOfOpenFile(original))) {
        if (!belongsToAnother(entry))
            copyItem(entry, inside / entry.path().filename());
    }
    --m_level;
    m_folder = outer;
    return folder;
}

FileDescriptor ItemCopy::copyFile(const fs::path &from, const fs::path &to)
{
    const FileDescriptor source = opened(from, O_RDONLY);
    struct stat status;
    if (fstat(source, &status) || !S_ISREG(status.st_mode))
        throw fs::filesystem_error("Can't copy", from, make_error_code(std::errc::not_supported));
    // Attributes can only be written to what may be written.
    NewFile target(to, permissionsOfCopy(status) | S_IWUSR, status.st_size);
    // Both have the same blocks then, and there is nothing to compare.
    if (!ioctl(target, FICLONE, int(source))) {
        advance(status.st_size);
        return target.giveName();
    }
    const bool isMostlyHoles = hasMostlyHoles(source, status);
    // Some file systems copy them on the server.
    off_t left = status.st_size;
    while (left > 0 && !isMostlyHoles) {
        const ssize_t count = copy_file_range(source, nullptr, target, nullptr, blockSize, 0);
        if (count <= 0)
            break;
        left -= count;
        advance(count);
    }
    // Others can't, or stop early, or don't tell the size.
    if (left > 0 || status.st_size == 0) {
        Block block(isMostlyHoles ? 0 : left);
        for (std::string_view bytes; !(bytes = block.readFrom(source, from)).empty();) {
            if (!isMostlyHoles || !isZero(bytes) || lseek(target, off_t(bytes.size()), SEEK_CUR) < 0)
                writeBytes(target, bytes.data(), bytes.size(), to);
            advance(bytes.size());
        }
        if (isMostlyHoles && ftruncate(target, lseek(target, 0, SEEK_CUR)))
            throwFileError("Can't write", to);
    }
    m_files.push_back({m_folder / from.filename(), to});
    return target.giveName();
}

// What the copy refuses goes beside it. Ours stay together.
void ItemCopy::copyAttributes(const fs::path &from, const fs::path &to, int copy, bool hasAttributesBeside)
{
    const fs::path target = pathOfOpenFile(copy);
    auto attributes = SystemAttributes::readAll(from);
    attributes.erase(AttributeNames::picture); // earlier versions of the program left it there
    const auto isOurs = [](const QByteArray &name) {
        return std::find(AttributeNames::all.begin(), AttributeNames::all.end(), name)
            != AttributeNames::all.end();
    };
    std::set<QByteArray> refused;
    for (const auto &[name, value] : attributes) {
        try {
            SystemAttributes::write(target, name, value);
        } catch (const fs::filesystem_error &) {
            refused.insert(name);
        }
    }

    if (!refused.empty()) {
        const bool areOursRefused = std::ranges::any_of(refused, isOurs);
        AppleDouble all(from);
        for (const auto &[name, value] : attributes) {
            if (isOurs(name) ? areOursRefused : refused.contains(name)) {
                all.attributes.emplace(name, value);
                SystemAttributes::remove(target, name);
            }
        }
        all.save(to);
    } else if (hasAttributesBeside) {
        copyAttributesBeside(from, to, copy);
    }
}

// They stay beside the copy, unless they stood there only because a memory card keeps none.
void ItemCopy::copyAttributesBeside(const fs::path &from, const fs::path &to, int copy)
{
    const fs::path target = pathOfOpenFile(copy);
    AppleDouble beside(from);
    auto attributes = std::exchange(beside.attributes, {});
    if (!attributes.empty() && !SystemAttributes::areKept(from) && SystemAttributes::areKept(target)) {
        attributes.erase(AttributeNames::picture); // nobody would keep it up to date there
        try {
            for (const auto &[name, value] : attributes)
                SystemAttributes::write(target, name, value);
            return beside.save(to); // what only other systems know
        } catch (const fs::filesystem_error &) { // there is no room for all of them
            for (const auto &[name, value] : attributes)
                SystemAttributes::remove(target, name);
        }
    }
    copyFile(AppleDouble::pathFor(from), AppleDouble::pathFor(to));
}

bool ItemCopy::haveSameBytes(const fs::path &from, const fs::path &to)
{
    const FileDescriptor original = opened(from, O_RDONLY);
    const FileDescriptor copy = opened(to, O_RDONLY);
    // Read from the device, not from memory.
    posix_fadvise(copy, 0, 0, POSIX_FADV_DONTNEED);
    const off_t size = statusOf(from).st_size;
    Block expected(size), found(size);
    for (;;) {
        const std::string_view bytes = expected.readFrom(original, from);
        if (found.readFrom(copy, to) != bytes)
            return false;
        if (bytes.empty())
            return true;
        advance(bytes.size());
    }
}

void ItemCopy::advance(uintmax_t bytes)
{
    if (m_stop.stop_requested())
        throw fs::filesystem_error("Stopped", make_error_code(std::errc::operation_canceled));
    m_done += bytes;
    if (m_progress)
        m_progress(std::min(1.0, double(m_done) / std::max<uintmax_t>(m_size, 1)));
}
