#pragma once

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <span>
#include <stdexcept>
#include <vector>

namespace KXImageIO {

// The data ends before the picture does. What was decoded until then is kept.
class EndOfData : public std::runtime_error {
public:
    EndOfData() : std::runtime_error("The file ends too early") {}
};

// The bytes of a picture. One thread uses it at a time.
class IOStream {
public:
    virtual ~IOStream();

    // Fewer bytes than asked for only at the end.
    virtual size_t read(void *destination, size_t count) = 0;
    virtual void seek(int64_t position) = 0;
    virtual int64_t tell() const = 0;
    virtual int64_t size() const = 0;
    // All bytes, for a stream that holds them in memory; else empty.
    virtual std::span<const uint8_t> buffer() const { return {}; }

    // These throw EndOfData when bytes are missing.
    void readExactly(void *destination, size_t count);
    uint8_t readByte();
    uint16_t readInt16();
    uint32_t readInt32();
    uint16_t readInt16BE();
    uint32_t readInt32BE();
    // The rest from the present position.
    std::vector<uint8_t> readAll();

    // The same bytes as a C stream, from the present position on. It belongs to the stream.
    FILE *getFile();
    void closeFile();

private:
    FILE *m_file = nullptr;
};

} // namespace KXImageIO
