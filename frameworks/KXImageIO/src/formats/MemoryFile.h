#pragma once

#include "IOStream.h"

namespace KXImageIO {

// Bytes in memory. They belong to the caller and must outlive the stream.
class MemoryFile : public IOStream {
public:
    explicit MemoryFile(std::span<const uint8_t> bytes)
        : m_bytes(bytes)
    {
    }

    size_t read(void *destination, size_t count) override;
    void seek(int64_t position) override { m_position = position; }
    int64_t tell() const override { return m_position; }
    int64_t size() const override { return int64_t(m_bytes.size()); }
    std::span<const uint8_t> buffer() const override { return m_bytes; }

private:
    std::span<const uint8_t> m_bytes;
    int64_t m_position = 0;
};

} // namespace KXImageIO
