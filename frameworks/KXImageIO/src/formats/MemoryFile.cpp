#include "MemoryFile.h"

#include <algorithm>
#include <cstring>

namespace KXImageIO {

size_t MemoryFile::read(void *destination, size_t count)
{
    if (count == 0 || m_position < 0 || m_position >= size())
        return 0;
    count = std::min(count, size_t(size() - m_position));
    std::memcpy(destination, m_bytes.data() + m_position, count);
    m_position += int64_t(count);
    return count;
}

} // namespace KXImageIO
