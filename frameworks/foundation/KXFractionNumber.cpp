/*
 * Makes fractions from pairs or doubles, and turns them into numbers and text. Those with a value
 * pass through the two-argument constructor, which leaves them in lowest terms with a denominator
 * above zero. Only the empty fraction has a denominator of 0, and the conversions read it as zero.
 */
#include "KXFractionNumber.h"

#include <charconv>
#include <cmath>
#include <numeric>
#include <utility>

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
    // The sign of the denominator goes into the divisor: 6/-4 is divided by -2 and becomes -3/2.
    const qint64 divisor = std::gcd(above, below) * (below < 0 ? -1 : 1);
    m_numerator = above / divisor;
    m_denominator = below / divisor;
}

// The first four terms of its continued fraction. It ends early where the rest is only an error of rounding,
// so that 0.75 is 3/4, or where the numbers would no longer be exact.
KXFractionNumber KXFractionNumber::fromDouble(double value)
{
    // Written as a negation so that NaN is turned away too.
    if (!(std::abs(value) < 0x1p63))
        return {};
    double rest = std::abs(value);
    std::pair<double, double> before{1, 0};
    std::pair<double, double> best{std::floor(rest), 1};
    for (int terms = 1; terms < 4 && best.first / best.second != std::abs(value); ++terms) {
        rest = 1 / (rest - std::floor(rest));
        const std::pair next{
            std::floor(rest) * best.first + before.first, std::floor(rest) * best.second + before.second};
        // After a rest without decimals the division gives infinity, and the products may be NaN;
        // the negated test stops at both.
        if (!(next.first < 0x1p53 && next.second < 0x1p53))
            break;
        before = std::exchange(best, next);
    }
    return {qint64(std::copysign(best.first, value)), qint64(best.second)};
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
    // One decimal would say too little of these: 3/100 would be "0.0", so it stays "3/100", while
    // 2/5 becomes "0.4".
    const bool isShort = m_denominator < 3 || std::abs(m_numerator) < 2 || value < 0.1;
    if (value < 1 && isShort)
        return QString::number(m_numerator) + u'/' + QString::number(m_denominator);
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, toDouble(), std::chars_format::fixed, 1).ptr;
    return QString::fromLatin1(text, end - text);
}
