/*
 * Keeps raw blocks of bytes at offsets in one file, which the first reserve creates. A place comes
 * from the released ones of exactly the same size, else from the end of the file. The mutex covers
 * the path, the end and the lists of free places. Transfers run outside it, since pread and pwrite
 * take their own offset and share no file position.
 */
#include "SwapFile.h"

#include "TileCache.h"

#include <cstdlib>
#include <system_error>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace KXImageIO {

namespace {

// Takes the reason from errno, so no other system call may come between the failed one and this.
[[noreturn]] void throwError(const char *what)
{
    throw std::system_error(errno, std::generic_category(), what);
}

int createNamed(const std::filesystem::path &path)
{
    // O_EXCL refuses a name that exists, so an old file has to go first. If a file or link turns
    // up there in between, opening fails instead of using it.
    unlink(path.c_str());
    return ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
}

// Not the system's folder for temporary files, which may itself lie in memory.
std::filesystem::path folderOfNameless()
{
    const char *folder = std::getenv("TMPDIR");
    return folder && *folder ? folder : "/var/tmp";
}

int createNameless()
{
    std::string name = folderOfNameless() / "vosk.XXXXXX";
    const int file = mkostemp(name.data(), O_CLOEXEC);
    // The open descriptor keeps the nameless file alive. The system frees its space when the
    // process ends, even after a crash.
    if (file >= 0)
        unlink(name.c_str());
    return file;
}

} // namespace

void ImageIOSetSwapFilePath(const std::filesystem::path &path)
{
    TileCache::shared().swapFile().setPath(path);
}

SwapFile::~SwapFile()
{
    if (m_file < 0)
        return;
    // Another process may have replaced the file by its own.
    struct stat own, named;
    // Device and inode together identify a file. lstat looks at a link itself, not at its target.
    if (!m_path.empty() && fstat(m_file, &own) == 0 && lstat(m_path.c_str(), &named) == 0
        && own.st_dev == named.st_dev && own.st_ino == named.st_ino)
        unlink(m_path.c_str());
    close(m_file);
}

void SwapFile::setPath(const std::filesystem::path &path)
{
    const std::lock_guard lock(m_mutex);
    // Once the file is open its path stays fixed, because the destructor needs it to find the name
    // to delete.
    if (m_file < 0)
        m_path = path;
}

uint64_t SwapFile::freeBytes()
{
    const std::lock_guard lock(m_mutex);
    std::error_code error;
    const auto space =
        std::filesystem::space(m_path.empty() ? folderOfNameless() : m_path.parent_path(), error);
    return error ? 0 : space.available;
}

int64_t SwapFile::reserve(size_t bytes)
{
    const std::lock_guard lock(m_mutex);
    if (m_file < 0)
        open();
    // After two places of 100 bytes, at 0 and 100, and the release of the first, a request for 100
    // gets 0 again, but one for 50 gets 200.
    std::vector<int64_t> &free = m_free[bytes];
    if (free.empty()) {
        m_end += bytes;
        return m_end - bytes;
    }
    const int64_t offset = free.back();
    free.pop_back();
    return offset;
}

void SwapFile::release(int64_t offset, size_t bytes)
{
    // Gives the space back to the disk where the file system can.
    fallocate(m_file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, offset, bytes);
    // Listed only after the hole is punched: otherwise another thread could reserve the place and
    // lose what it had just written there.
    const std::lock_guard lock(m_mutex);
    m_free[bytes].push_back(offset);
}

void SwapFile::write(int64_t offset, std::span<const std::byte> bytes)
{
    // One call may transfer less than it was asked to, so the rest follows from where it stopped.
    while (!bytes.empty()) {
        const ssize_t written = pwrite(m_file, bytes.data(), bytes.size(), offset);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            throwError("write to the swap file");
        offset += written;
        bytes = bytes.subspan(written);
    }
}

void SwapFile::read(int64_t offset, std::span<std::byte> bytes)
{
    while (!bytes.empty()) {
        const ssize_t got = pread(m_file, bytes.data(), bytes.size(), offset);
        if (got < 0 && errno == EINTR)
            continue;
        if (got <= 0)
            throwError("read from the swap file");
        offset += got;
        bytes = bytes.subspan(got);
    }
}

void SwapFile::open()
{
    m_file = m_path.empty() ? createNameless() : createNamed(m_path);
    if (m_file < 0)
        throwError("create the swap file");
}

} // namespace KXImageIO
