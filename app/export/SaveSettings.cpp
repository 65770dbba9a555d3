#include "SaveSettings.h"

#include <algorithm>

double SaveSettings::scaleFor(QSize size) const
{
    const auto fitted = [](int limit, int length) {
        return limit < 1 ? 1 : std::min(1.0, double(limit) / length);
    };
    const auto within = [&](QSize limits) {
        return std::min(fitted(limits.width(), size.width()), fitted(limits.height(), size.height()));
    };
    return turnsBox && !box.isEmpty() ? std::max(within(box), within(box.transposed())) : within(box);
}
