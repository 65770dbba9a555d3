#include "WholeFile.h"

namespace KXImageIO {

WholeFile::WholeFile(IOStream &stream)
    : m_stream(stream)
    , m_bytes(stream.buffer())
{
    if (m_bytes.empty()) {
        stream.seek(0);
        m_read = stream.readAll();
        m_bytes = m_read;
    }
}

} // namespace KXImageIO
