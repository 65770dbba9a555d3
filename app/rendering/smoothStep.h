#pragma once

#include <algorithm>

// Rises from 0 to 1 between two places, slowly at both.
template <typename Number> Number smoothStep(Number from, Number to, Number at)
{
    const Number t = std::clamp((at - from) / (to - from), Number(0), Number(1));
    return t * t * (3 - 2 * t);
}
