#include "Number.h"

#include "Tag.h"

#include <cmath>
#include <numeric>

namespace KXImageIO {

Number::Number(int64_t n, int64_t d)
{
    if (d == 0)
        return;
    int64_t divisor = std::gcd(n, d);
    if (d < 0)
        divisor = -divisor;
    numerator = n / divisor;
    denominator = d / divisor;
}

static Number fromReal(double value)
{
    constexpr int64_t precision = 1'000'000;
    if (!(std::abs(value) < 1e12))
        return {0, 0};
    return {std::llround(value * precision), precision};
}

static Number element(const Tag &tag, size_t i)
{
    switch (tag.type) {
    case TagType::Rational:
        return {tag.element<uint32_t>(2 * i), tag.element<uint32_t>(2 * i + 1)};
    case TagType::SRational:
        return {tag.element<int32_t>(2 * i), tag.element<int32_t>(2 * i + 1)};
    case TagType::Float:
    case TagType::Double:
        return fromReal(tag.real(i));
    default:
        return {tag.integer(i), i < tag.count ? 1 : 0};
    }
}

Number::Number(const Tag &tag, size_t i)
    : Number(element(tag, i))
{
}

} // namespace KXImageIO
