/*
 * Writes a size in the largest unit that it fills, or in bytes.
 */
#include "KXSizeFormatter.h"

#include "text.h"

namespace {

struct Unit {
    qint64 size;
    int digits; // after the point
    qint64 lastDigit; // the bytes that one in the last digit stands for
    const char *text;
};

// Largest first, as the first that fits is taken. For KB the fraction is always 0.
constexpr Unit units[] = {
    {1'000'000'000, 2, 10'000'000, "%1 GB"},
    {1'000'000, 2, 10'000, "%1 MB"},
    {1'000, 0, 1'000, "%1 KB"},
};

} // namespace

QString KXSizeFormatter::string(qint64 bytes)
{
    for (const Unit &unit : units) {
        if (bytes < unit.size || bytes == 1000)
            continue;
        QString number = QString::number(bytes / unit.size);
        // 1'050'000 leaves 50'000, which is 5 in the last digit; padded, that gives "1.05 MB".
        if (const qint64 fraction = bytes % unit.size / unit.lastDigit)
            number += u'.' + QString::number(fraction).rightJustified(unit.digits, u'0');
        return text(unit.text, {number});
    }
    return text("%1 bytes", {QString::number(bytes)});
}
