#include "SaveSettings.h"

#include <algorithm>
#include <cmath>

namespace {

double scaleWithin(QSize limits, QSize size)
{
    const int width = limits.width() < 1 ? size.width() : std::min(limits.width(), size.width());
    const int height = limits.height() < 1 ? size.height() : std::min(limits.height(), size.height());
    const double across = double(width) / size.width();
    const double down = double(height) / size.height();
    // Sides are rounded: 1000 x 666.4 fills a box of 1000 x 666, and is what its user has asked for.
    const double larger = std::max(across, down);
    const bool fits =
        std::round(size.width() * larger) <= width && std::round(size.height() * larger) <= height;
    return fits ? larger : std::min(across, down);
}

} // namespace

double SaveSettings::scaleFor(QSize size) const
{
    const double scale = scaleWithin(box, size);
    return turnsBox && !box.isEmpty() ? std::max(scale, scaleWithin(box.transposed(), size)) : scale;
}
