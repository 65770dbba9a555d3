#include "IOStream.h"

#include <algorithm>
#include <array>

namespace KXImageIO {

namespace {

template <size_t N> std::array<uint8_t, N> readBytes(IOStream &stream)
{
    std::array<uint8_t, N> bytes;
    stream.readExactly(bytes.data(), N);
    return bytes;
}

} // namespace

void IOStream::readExactly(void *destination, size_t count)
{
    if (read(destination, count) != count)
        throw EndOfData();
}

uint8_t IOStream::readByte()
{
    return readBytes<1>(*this)[0];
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
    // No small file may take the memory of all decoders, however well it is packed.
    constexpr int64_t smallFile = 1 << 20;
    if (pictureBytes > alwaysAllowed && (size() < smallFile || pictureBytes / bestRatio > uint64_t(size())))
        throw std::runtime_error("The picture is larger than its file can hold");
}

} // namespace KXImageIO
