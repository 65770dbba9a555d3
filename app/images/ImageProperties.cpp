/*
 * Turns image sizes, aspect ratios and pixel counts into text, and reduces a size to a familiar
 * ratio where one is close enough. The registered converters let a QVariant that holds such a
 * value answer toString() by the same methods. Values of zero give an empty string.
 */
#include "ImageProperties.h"

#include <cmath>
#include <numeric>

namespace {

// Registered during static initialisation, so no function has to be called for it.
const bool convertible = QMetaType::registerConverter(&IVImageSize::toString)
    && QMetaType::registerConverter(&IVPixelAspectRatio::toString)
    && QMetaType::registerConverter(&IVImageMpx::toString);

constexpr IVPixelAspectRatio commonRatios[] = {
    {1, 1}, {4, 3}, {5, 4}, {3, 2}, {16, 10}, {16, 9}, {17, 9}, {21, 9}, {32, 9}};

// Ratios that differ less are the same to the eye.
long hundredths(double width, double height)
{
    return std::lround(width / height * 100);
}

} // namespace

QString IVImageSize::toString() const
{
    if (width == 0 && height == 0)
        return {};
    const QString size = QString("%1 x %2").arg(width).arg(height);
    return isLite ? size : size + " pixels";
}

IVPixelAspectRatio IVPixelAspectRatio::pixelAspectRatioWithSize(QSize size)
{
    if (size.isEmpty())
        return {};
    // 1366 x 768 gives 178, as 16 x 9 does, and so isn't told as 683 x 384.
    const long ratio = hundredths(size.width(), size.height());
    for (const auto &common : commonRatios) {
        if (ratio == hundredths(common.width, common.height))
            return common;
        if (ratio == hundredths(common.height, common.width))
            return {common.height, common.width};
    }
    // Neither side is 0 here, so the divisor is at least 1: 1000 x 300 matches no common ratio and
    // becomes 10 x 3.
    const int divisor = std::gcd(size.width(), size.height());
    return {size.width() / divisor, size.height() / divisor};
}

QString IVPixelAspectRatio::toString() const
{
    return width > 0 ? QString("%1 x %2").arg(width).arg(height) : QString();
}

QString IVImageMpx::toString() const
{
    return pixels > 0 ? QString::number(double(pixels) / 1e6, 'f', 1) + " Mpx" : QString();
}
