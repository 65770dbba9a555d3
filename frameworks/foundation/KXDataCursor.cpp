/*
 * Steps through the bytes with one position: readLine() finds where a line ends, and readString()
 * takes that text and moves on.
 */
#include "KXDataCursor.h"

#include <algorithm>
#include <stdexcept>

QString KXDataCursor::readString(qsizetype length)
{
    if (length < 0 || length > m_data.size() - m_position)
        throw std::out_of_range("Attempted to read past to end of data.");
    const QString text = QString::fromLatin1(m_data.constData() + m_position, length);
    m_position += length;
    return text;
}

std::optional<QString> KXDataCursor::readLine()
{
    if (!hasAvailableData())
        return std::nullopt;
    const auto start = m_data.cbegin() + m_position;
    const auto end = std::find_if(start, m_data.cend(), [](char c) { return c == '\n' || c == '\r'; });
    const QString line = readString(end - start);
    const QByteArrayView rest = QByteArrayView(m_data).sliced(m_position);
    // A CR LF pair counts as one end, or an empty line would appear between the two.
    m_position += rest.startsWith("\r\n") ? 2 : rest.isEmpty() ? 0 : 1;
    return line;
}
