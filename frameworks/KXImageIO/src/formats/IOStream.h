#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

namespace KXImageIO {

// The data ends, or is of no more use, before the picture is complete. What was decoded until then is kept.
class EndOfData : public std::runtime_error {
public:
    explicit EndOfData(const std::string &reason = "The file ends too early")
        : std::runtime_error(reason)
    {
    }
};

// The bytes of a picture. One thread uses it at a time.
class IOStream {
public:
    IOStream() = default;
    IOStream(const IOStream &) = delete;
    IOStream &operator=(const IOStream &) = delete;
    virtual ~IOStream() = default;

    // Fewer bytes than asked for only at the end.
    virtual size_t read(void *destination, size_t count) = 0;
    virtual void seek(int64_t position) = 0;
    virtual int64_t tell() const = 0;
    virtual int64_t size() const = 0;
    // All bytes, for a stream that holds them in memory; else empty.
    virtual std::span<const uint8_t> buffer() const { return {}; }
    // Leads to the open file itself, for a codec that opens it once more; empty for a stream in memory.
    virtual std::string openPath() const { return {}; }
    // For codecs that keep a whole picture in memory. Throws when these bytes are far too few for a picture
    // that takes so many: hardly one is packed a thousand times smaller.
    void checkMemory(uint64_t pictureBytes) const;

    // These throw EndOfData when bytes are missing.
    void readExactly(void *destination, size_t count);
    uint8_t readByte();
    uint32_t readInt32();
    uint16_t readInt16BE();
    uint32_t readInt32BE();
    // The rest from the present position.
    std::vector<uint8_t> readAll();
};

} // namespace KXImageIO
