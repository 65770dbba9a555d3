#include "OutgoingBody.h"

#include <algorithm>

OutgoingBody::OutgoingBody(const HttpBody &parts)
    : m_parts(parts)
{
    open(ReadOnly | Unbuffered);
}

qint64 OutgoingBody::readData(char *data, qint64 most)
{
    const qint64 count = readPart(data, most);
    m_read += std::max(count, qint64(0));
    return count;
}

// Of the part that the position lies in.
qint64 OutgoingBody::readPart(char *data, qint64 most)
{
    const qint64 inFile = pos() - m_parts.before.size();
    if (inFile >= 0 && inFile < fileSize())
        return m_parts.file->seek(inFile) ? m_parts.file->read(data, most) : -1;
    const QByteArray &bytes = inFile < 0 ? m_parts.before : m_parts.after;
    const qint64 first = inFile < 0 ? pos() : inFile - fileSize();
    const qint64 count = std::min(most, bytes.size() - first);
    std::copy_n(bytes.begin() + first, count, data);
    return count;
}
