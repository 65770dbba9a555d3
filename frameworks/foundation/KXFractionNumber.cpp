#include "KXFractionNumber.h"

#include <charconv>
#include <cmath>
#include <numeric>

namespace {

const bool convertible = QMetaType::registerConverter(&KXFractionNumber::toDouble)
    && QMetaType::registerConverter(&KXFractionNumber::truncated)
    && QMetaType::registerConverter<KXFractionNumber, int>(
        [](const auto &number) { return int(number.truncated()); })
    && QMetaType::registerConverter(&KXFractionNumber::toString);

// Numbers in files are without limits, but the lowest one has no opposite.
qint64 negatable(qint64 number)
{
    return std::max(number, -std::numeric_limits<qint64>::max());
}

} // namespace

KXFractionNumber::KXFractionNumber(qint64 numerator, qint64 denominator)
{
    if (denominator == 0)
        return;
    const qint64 above = negatable(numerator);
    const qint64 below = negatable(denominator);
    const qint64 divisor = std::gcd(above, below) * (below < 0 ? -1 : 1);
    m_numerator = above / divisor;
    m_denominator = below / divisor;
}

double KXFractionNumber::toDouble() const
{
    return m_denominator ? double(m_numerator) / double(m_denominator) : 0;
}

qint64 KXFractionNumber::truncated() const
{
    return m_denominator ? m_numerator / m_denominator : 0;
}

QString KXFractionNumber::toString() const
{
    if (m_denominator <= 1)
        return QString::number(m_numerator);
    const double value = std::abs(toDouble());
    const bool isShort = m_denominator < 3 || std::abs(m_numerator) < 2 || value < 0.1;
    if (value < 1 && isShort)
        return QString::number(m_numerator) + u'/' + QString::number(m_denominator);
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, toDouble(), std::chars_format::fixed, 1).ptr;
    return QString::fromLatin1(text, end - text);
}
