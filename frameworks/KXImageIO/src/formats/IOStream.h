#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <utility>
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

// The bytes of a picture. One thread uses it at a time. A file may go on for ever, so reading it ends with an
// exception when the load must stop.
class IOStream {
public:
    explicit IOStream(std::stop_token stop = {})
        : m_stop(std::move(stop))
    {
    }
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
    const std::stop_token &stopToken() const { return m_stop; }
    // For codecs that keep a whole picture in memory. Throws when these bytes are far too few for a picture
    // that takes so many: hardly one is packed a thousand times smaller.
    void checkMemory(uint64_t pictureBytes) const;

    // These throw EndOfData when bytes are missing.
    void readExactly(void *destination, size_t count);
    uint8_t readByte();
    uint32_t readInt32();
    uint16_t readInt16BE();
    uint32_t readInt32BE();

private:
    const std::stop_token m_stop;
};

} // namespace KXImageIO
