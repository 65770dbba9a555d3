#include "FileStream.h"

#include <algorithm>
#include <cstring>
#include <system_error>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "openPromptly.h"

namespace KXImageIO {

namespace {

constexpr size_t usualWindow = 64 * 1024;
constexpr size_t beginning = 128 * 1024; // what a camera notes, and the pixels that tell its pictures apart

[[noreturn]] void throwSystemError(const char *what)
{
    throw std::system_error(errno, std::generic_category(), what);
}

} // namespace

FileStream::FileStream(const std::filesystem::path &path, std::stop_token stop, bool wantsBeginning)
    : IOStream(std::move(stop))
    , m_windowSize(wantsBeginning ? beginning : usualWindow)
{
    m_descriptor = openPromptly(path);
    if (m_descriptor < 0)
        throwSystemError("open");
    struct stat status;
    if (fstat(m_descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        ::close(m_descriptor);
        throw std::runtime_error("Not a plain file");
    }
    if (wantsBeginning)
        posix_fadvise(m_descriptor, 0, 0, POSIX_FADV_RANDOM);
}

FileStream::~FileStream()
{
    ::close(m_descriptor);
}

size_t FileStream::read(void *destination, size_t count)
{
    if (m_position < 0)
        return 0;
    auto *target = static_cast<uint8_t *>(destination);
    size_t done = 0;
    while (done < count) {
        int64_t offset = m_position - m_windowStart;
        if (offset >= 0 && offset < int64_t(m_window.size())) {
            size_t part = std::min(count - done, m_window.size() - size_t(offset));
            std::memcpy(target + done, m_window.data() + offset, part);
            done += part;
            m_position += int64_t(part);
        } else if (count - done >= m_windowSize) {
            size_t part = readFromDisk(target + done, count - done, m_position);
            m_position += int64_t(part);
            return done + part;
        } else {
            moveWindow(count - done);
            if (m_position - m_windowStart >= int64_t(m_window.size()))
                break;
        }
    }
    return done;
}

// To the present position, from which so many bytes are needed. Rows that stand from the bottom up are read
// backwards: then the window ends with those bytes.
void FileStream::moveWindow(size_t needed)
{
    const bool backwards = m_position < m_windowStart;
    m_windowStart =
        backwards ? std::max<int64_t>(m_position + int64_t(needed) - int64_t(m_windowSize), 0) : m_position;
    m_window.resize(m_windowSize);
    m_window.resize(readFromDisk(m_window.data(), m_windowSize, m_windowStart));
}

int64_t FileStream::size() const
{
    struct stat status;
    if (fstat(m_descriptor, &status) != 0)
        throwSystemError("fstat");
    return status.st_size;
}

size_t FileStream::readFromDisk(void *destination, size_t count, int64_t position) const
{
    constexpr size_t mostAtOnce = 16 << 20;
    size_t done = 0;
    while (done < count) {
        if (stopToken().stop_requested())
            throw std::runtime_error("The load was stopped");
        ssize_t part = pread(m_descriptor, static_cast<char *>(destination) + done,
            std::min(count - done, mostAtOnce), position + int64_t(done));
        if (part < 0 && errno == EINTR)
            continue;
        if (part < 0)
            throwSystemError("read");
        if (part == 0)
            break;
        done += size_t(part);
    }
    return done;
}

} // namespace KXImageIO
