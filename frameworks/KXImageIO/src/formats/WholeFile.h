#pragma once

#include "DecoderMemory.h"
#include "IOStream.h"

#include <optional>

namespace KXImageIO {

// All bytes of a picture from the stream's position on, for codecs that want them at once: where the stream
// holds them, or else read from it as soon as there is room in memory. Lives no longer than the stream.
class WholeFile {
public:
    explicit WholeFile(IOStream &stream);
    WholeFile(const WholeFile &) = delete;
    WholeFile &operator=(const WholeFile &) = delete;

    const uint8_t *data() const { return m_bytes.data(); }
    size_t size() const { return m_bytes.size(); }
    std::span<const uint8_t> bytes() const { return m_bytes; }
    IOStream &stream() const { return m_stream; }

private:
    IOStream &m_stream;
    std::optional<DecoderMemory> m_memory;
    std::vector<uint8_t> m_read;
    std::span<const uint8_t> m_bytes;
};

} // namespace KXImageIO
