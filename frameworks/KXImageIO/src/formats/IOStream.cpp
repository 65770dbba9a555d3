#include "IOStream.h"

#include <algorithm>
#include <array>
#include <cerrno>

namespace KXImageIO {

namespace {

// The C library calls these, so no exception may pass. Closing a C stream seeks as well.
ssize_t readCookie(void *cookie, char *destination, size_t count) noexcept
try {
    return ssize_t((*static_cast<IOStream **>(cookie))->read(destination, count));
} catch (const std::exception &) {
    errno = EIO;
    return -1;
}

int seekCookie(void *cookie, off64_t *position, int origin) noexcept
try {
    if (!*static_cast<IOStream **>(cookie))
        return -1;
    auto &stream = **static_cast<IOStream **>(cookie);
    int64_t base = origin == SEEK_CUR ? stream.tell() : origin == SEEK_END ? stream.size() : 0;
    if (base + *position < 0) {
        errno = EINVAL;
        return -1;
    }
    stream.seek(base + *position);
    *position = stream.tell();
    return 0;
} catch (const std::exception &) {
    errno = EIO;
    return -1;
}

template <size_t N> std::array<uint8_t, N> readBytes(IOStream &stream)
{
    std::array<uint8_t, N> bytes;
    stream.readExactly(bytes.data(), N);
    return bytes;
}

} // namespace

IOStream::~IOStream()
{
    m_self = nullptr;
    closeFile();
}

void IOStream::readExactly(void *destination, size_t count)
{
    if (read(destination, count) != count)
        throw EndOfData();
}

uint8_t IOStream::readByte()
{
    return readBytes<1>(*this)[0];
}

uint16_t IOStream::readInt16()
{
    auto b = readBytes<2>(*this);
    return uint16_t(b[0] | b[1] << 8);
}

uint32_t IOStream::readInt32()
{
    auto b = readBytes<4>(*this);
    return b[0] | b[1] << 8 | b[2] << 16 | uint32_t(b[3]) << 24;
}

uint16_t IOStream::readInt16BE()
{
    auto b = readBytes<2>(*this);
    return uint16_t(b[0] << 8 | b[1]);
}

uint32_t IOStream::readInt32BE()
{
    auto b = readBytes<4>(*this);
    return uint32_t(b[0]) << 24 | b[1] << 16 | b[2] << 8 | b[3];
}

void IOStream::checkMemory(uint64_t pictureBytes) const
{
    constexpr uint64_t alwaysAllowed = 512 << 20;
    constexpr uint64_t bestRatio = 1100;
    if (pictureBytes > alwaysAllowed && pictureBytes / bestRatio > uint64_t(size()))
        throw std::runtime_error("The picture is larger than its file can hold");
}

std::vector<uint8_t> IOStream::readAll()
{
    std::vector<uint8_t> bytes(size_t(std::max<int64_t>(size() - tell(), 0)));
    bytes.resize(read(bytes.data(), bytes.size()));
    return bytes;
}

FILE *IOStream::getFile()
{
    if (!m_file)
        m_file = fopencookie(&m_self, "rb", {readCookie, nullptr, seekCookie, nullptr});
    return m_file;
}

void IOStream::closeFile()
{
    if (m_file)
        fclose(m_file);
    m_file = nullptr;
}

} // namespace KXImageIO
