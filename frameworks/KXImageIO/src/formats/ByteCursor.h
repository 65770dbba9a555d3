#pragma once

#include "IOStream.h"

#include <cstdint>
#include <span>

namespace KXImageIO {

// Walks over bytes in memory and throws EndOfData where they end. It is small: a copy remembers a place.
class ByteCursor {
public:
    explicit ByteCursor(std::span<const uint8_t> bytes)
        : m_rest(bytes)
    {
    }

    size_t left() const { return m_rest.size(); }
    // -1 at the end.
    int peek() const { return m_rest.empty() ? -1 : m_rest[0]; }

    std::span<const uint8_t> take(size_t count)
    {
        if (count > m_rest.size())
            throw EndOfData();
        auto bytes = m_rest.first(count);
        m_rest = m_rest.subspan(count);
        return bytes;
    }
    uint8_t takeByte() { return take(1)[0]; }
    uint64_t takeBigEndian(int bytes)
    {
        uint64_t value = 0;
        for (const uint8_t byte : take(size_t(bytes)))
            value = value << 8 | byte;
        return value;
    }
    uint16_t takeInt16()
    {
        auto b = take(2);
        return uint16_t(b[0] | b[1] << 8);
    }
    uint32_t takeInt32()
    {
        uint32_t low = takeInt16();
        return low | uint32_t(takeInt16()) << 16;
    }

private:
    std::span<const uint8_t> m_rest;
};

} // namespace KXImageIO
