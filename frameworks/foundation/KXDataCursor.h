#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

// Reads Latin-1 text from the start of some bytes to their end.
class KXDataCursor {
public:
    explicit KXDataCursor(QByteArray data)
        : m_data(std::move(data))
    {
    }

    bool hasAvailableData() const { return m_position < m_data.size(); }

    // Throws std::out_of_range when there are fewer bytes.
    QString readString(qsizetype length);
    // Without its end, which is a line feed, a carriage return or both. Nothing behind the last line.
    std::optional<QString> readLine();

private:
    QByteArray m_data;
    qsizetype m_position = 0;
};
