#include "dateFromIso8601.h"

#include <algorithm>
#include <charconv>

#include <QTimeZone>

namespace {

struct MalformedDate { };

class DateReader {
public:
    explicit DateReader(const QByteArray &text)
        : m_at(text.begin())
        , m_end(text.end())
    {
    }

    QDateTime dateAndTime()
    {
        const bool isTimeOnly =
            next() == 'T' || (m_end - m_at > 1 && m_at[1] == ':') || (m_end - m_at > 2 && m_at[2] == ':');
        const QDate day = isTimeOnly ? QDate(1, 1, 1) : date();
        if (isTimeOnly)
            skip('T');
        const QTime moment = time();
        const QDateTime result = zoned(day, moment);
        if (m_at != m_end)
            throw MalformedDate{};
        return result;
    }

private:
    char next() const { return m_at < m_end ? *m_at : '\0'; }

    bool skip(char expected)
    {
        if (next() != expected)
            return false;
        ++m_at;
        return true;
    }

    void require(char expected)
    {
        if (!skip(expected))
            throw MalformedDate{};
    }

    // An empty run counts as zero.
    int digits()
    {
        int number = 0;
        if (next() < '0' || next() > '9')
            return 0;
        const auto [end, error] = std::from_chars(m_at, m_end, number);
        if (error != std::errc())
            throw MalformedDate{};
        m_at = end;
        return number;
    }

    int someDigits()
    {
        const char *start = m_at;
        const int number = digits();
        if (m_at == start)
            throw MalformedDate{};
        return number;
    }

    QDate date()
    {
        const int sign = skip('-') ? -1 : 1;
        const int year = sign * someDigits();
        require('-');
        const int month = someDigits();
        require('-');
        const int day = someDigits();
        require('T');
        if (!year && !month && !day)
            return QDate(1, 1, 1);
        // Qt has no year zero.
        const QDate first(year > 0 ? year : year - 1, std::clamp(month, 1, 12), 1);
        return first.addDays(std::clamp(day, 1, 31) - 1);
    }

    QTime time()
    {
        const int hour = std::min(digits(), 23);
        require(':');
        const int minute = std::min(digits(), 59);
        if (!skip(':'))
            return QTime(hour, minute);
        const int second = std::min(digits(), 59);
        return QTime(hour, minute, second, skip('.') ? milliseconds() : 0);
    }

    int milliseconds()
    {
        int result = 0;
        for (int unit = 100; next() >= '0' && next() <= '9'; unit /= 10)
            result += (*m_at++ - '0') * unit;
        return result;
    }

    QDateTime zoned(const QDate &date, const QTime &time)
    {
        if (m_at == m_end)
            return QDateTime(date, time);
        if (skip('Z'))
            return QDateTime(date, time, Qt::UTC);
        const int sign = skip('-') ? -1 : 1;
        if (sign > 0)
            require('+');
        const int hours = digits();
        require(':');
        const int minutes = digits();
        if (hours > 23 || minutes > 59)
            throw MalformedDate{};
        const int offset = sign * (hours * 3600 + minutes * 60);
        return QDateTime(date, time, Qt::UTC).addSecs(-offset).toOffsetFromUtc(offset);
    }

    const char *m_at;
    const char *m_end;
};

} // namespace

std::optional<QDateTime> dateFromIso8601(const QString &text)
{
    const QByteArray bytes = text.toUtf8();
    try {
        const QDateTime result = DateReader(bytes).dateAndTime();
        return result.isValid() ? std::optional(result) : std::nullopt;
    } catch (const MalformedDate &) {
        return std::nullopt;
    }
}
