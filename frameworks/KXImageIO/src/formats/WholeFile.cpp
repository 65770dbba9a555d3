/*
 * Gives the rest of a stream as one block of bytes, borrowed from the stream's buffer if it has
 * one, else read into memory.
 */
#include "WholeFile.h"

#include <algorithm>

namespace KXImageIO {

WholeFile::WholeFile(IOStream &stream)
    : m_stream(stream)
{
    const auto size = uint64_t(std::max<int64_t>(stream.size() - stream.tell(), 0));
    if (const auto buffer = stream.buffer(); !buffer.empty()) {
        m_bytes = buffer.last(size);
        stream.seek(stream.size());
        return;
    }
    m_memory.emplace(size, stream.stopToken(), DecoderMemory::File);
    m_read.resize(size);
    // Shrinks to what came if the stream ends early.
    m_read.resize(stream.read(m_read.data(), size));
    m_bytes = m_read;
}

} // namespace KXImageIO
