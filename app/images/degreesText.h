#pragma once

#include <cmath>

#include <QString>

// A latitude or longitude with its hemisphere, minutes and seconds.
// Rounded first, so that no 60 seconds appear.
inline QString degreesText(double degrees, QChar positive, QChar negative)
{
    const qint64 hundredths = std::llround(std::abs(degrees) * 360'000);
    return QString("%1 %2° %3' %4\"")
        .arg(degrees < 0 ? negative : positive)
        .arg(hundredths / 360'000)
        .arg(hundredths / 6000 % 60)
        .arg(double(hundredths % 6000) / 100, 0, 'f', 2);
}
