#pragma once

#include <cstdint>
#include <stop_token>

namespace KXImageIO {

// Room for a decoder that keeps a whole picture in memory. All decoders share one gigabyte: whoever finds no
// room waits, and a picture that needs more than that is decoded alone.
class DecoderMemory {
public:
    // Throws when the load must stop before there is room. A thread holds one at a time.
    DecoderMemory(uint64_t bytes, const std::stop_token &stop);
    ~DecoderMemory();
    DecoderMemory(const DecoderMemory &) = delete;
    DecoderMemory &operator=(const DecoderMemory &) = delete;

private:
    const uint64_t m_bytes;
};

} // namespace KXImageIO
