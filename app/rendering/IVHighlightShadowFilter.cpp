#include "IVHighlightShadowFilter.h"

#include "rootYIQ.h"
#include "wideVectors.h"

namespace {

// The middle of the luminance stays as it is.
double withShadow(double y, double amount)
{
    if (y >= 0.3 || amount == 0)
        return y;
    return 0.3 * std::pow(3.33 * y, 1 - (amount > 0 ? amount / 2 : amount));
}

double withHighlight(double y, double amount)
{
    if (y <= 0.7 || amount == 0)
        return y;
    return 1 - 0.3 * std::pow(std::max(3.33 - 3.33 * y, 0.0), 1 / (1 - (amount > 0 ? 0.6 * amount : amount)));
}

double withWhite(double y, double amount)
{
    if (y <= 0.5)
        return y;
    const double exponent = std::clamp(amount < 0 ? amount / 2 + 1 : 3 * amount + 1, 0.5, 4.0);
    return 1 - 0.5 * std::pow(2 - 2 * y, exponent);
}

double withBlack(double y, double amount)
{
    if (y >= 0.5)
        return y;
    const double exponent = std::clamp(amount > 0 ? 1 - amount / 2 : 1 - amount, 0.5, 2.0);
    return 0.5 * std::pow(2 * y, exponent);
}

} // namespace

IVHighlightShadowFilter::IVHighlightShadowFilter(double highlight, double shadow, double black, double white)
    : m_bends(highlight != 0 || shadow != 0 || black != 0 || white != 0)
    , m_curve([=](double y) {
        const double ends = std::clamp(withHighlight(withShadow(y, shadow), highlight), 0.0, 1.0);
        return withBlack(withWhite(ends, white), black);
    })
{
}

WIDE_VECTORS void IVHighlightShadowFilter::apply(PixelSpan &pixels) const
{
    if (!m_bends)
        return;
    bendLuminance(pixels, m_curve);
    for (float *plane : pixels.colors()) {
        for (int i = 0; i < pixels.count; ++i)
            plane[i] = std::min(plane[i], 1.0f);
    }
}
