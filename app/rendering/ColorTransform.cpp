#include "ColorTransform.h"

#include "PixelSpan.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace {

int channels(const Profile &profile)
{
    return int(cmsChannelsOf(cmsGetColorSpace(profile.get())));
}

// 16-bit numbers: the library's transforms of floats take ten times as long.
cmsUInt32Number format(const Profile &profile)
{
    return cmsFormatterForColorspaceOfProfile(profile.get(), 2, FALSE);
}

std::array<float *, 4> planes(PixelSpan &pixels)
{
    return {pixels.red, pixels.green, pixels.blue, pixels.alpha};
}

} // namespace

std::unique_ptr<const ColorTransform> ColorTransform::between(const Profile &from, const Profile &to)
{
    return make(cmsCreateTransform(from.get(), format(from), to.get(), format(to),
                    cmsGetHeaderRenderingIntent(from.get()), cmsFLAGS_NOCACHE),
        from, to);
}

std::unique_ptr<const ColorTransform> ColorTransform::proofing(const Profile &space, const Profile &device)
{
    return make(cmsCreateProofingTransform(space.get(), format(space), space.get(), format(space),
                    device.get(), cmsGetHeaderRenderingIntent(device.get()), INTENT_RELATIVE_COLORIMETRIC,
                    cmsFLAGS_NOCACHE | cmsFLAGS_SOFTPROOFING),
        space, space);
}

std::unique_ptr<const ColorTransform> ColorTransform::make(
    cmsHTRANSFORM transform, const Profile &from, const Profile &to)
{
    if (!transform)
        return nullptr;
    return std::unique_ptr<const ColorTransform>(new ColorTransform(transform, channels(from), channels(to)));
}

ColorTransform::ColorTransform(cmsHTRANSFORM transform, int channelsIn, int channelsOut)
    : m_transform(transform)
    , m_channelsIn(channelsIn)
    , m_channelsOut(channelsOut)
{
}

ColorTransform::~ColorTransform()
{
    cmsDeleteTransform(m_transform);
}

void ColorTransform::apply(PixelSpan &pixels) const
{
    uint16_t from[PixelSpan::capacity * 4];
    uint16_t to[PixelSpan::capacity * 4];
    for (int c = 0; c < m_channelsIn; ++c) {
        const float *plane = planes(pixels)[c];
        for (int i = 0; i < pixels.count; ++i) {
            // In this order "not a number" becomes 0.
            from[i * m_channelsIn + c] = uint16_t(std::min(1.0f, std::max(0.0f, plane[i])) * 65535 + 0.5f);
        }
    }
    cmsDoTransform(m_transform, from, to, pixels.count);
    for (int c = 0; c < 3; ++c) {
        float *plane = planes(pixels)[c];
        for (int i = 0; i < pixels.count; ++i)
            plane[i] = float(to[i * m_channelsOut + std::min(c, m_channelsOut - 1)]) / 65535;
    }
    if (m_channelsIn == 4)
        std::fill_n(pixels.alpha, pixels.count, 1.0f);
}
