#include "IVHistogramData.h"

#include "CpuRenderer.h"
#include "IVColorSpace.h"

#include <algorithm>

IVHistogramData::IVHistogramData(RenderImage image, std::stop_token stop)
{
    image.geometry.scale = image.geometry.scaleToFit(countedSize, false);
    const QImage drawn = CpuRenderer().render(
        image, QRect(QPoint(), image.size()), *IVColorSpace::sRGB(), QImage::Format_RGBA8888, stop);
    for (int y = 0; y < drawn.height(); ++y) {
        const uchar *pixel = drawn.constScanLine(y);
        for (int x = 0; x < drawn.width(); ++x, pixel += 4) {
            if (pixel[3] == 0)
                continue;
            for (int c = 0; c < 3; ++c)
                ++m_counts[c][pixel[c]];
            ++m_counts[3][(30 * pixel[0] + 59 * pixel[1] + 11 * pixel[2]) / 100];
        }
    }
}

void IVHistogramData::smoothHistogram()
{
    for (Counts &counts : m_counts) {
        const Counts before = counts;
        for (size_t i = 1; i + 1 < counts.size(); ++i)
            counts[i] = (before[i - 1] + 2 * before[i] + before[i + 1]) / 4;
    }
}

uint64_t IVHistogramData::getHistogramMaxForType(Type type) const
{
    const auto most = [this](Channel channel) { return *std::ranges::max_element(counts(channel)); };
    if (type == Type::Luminance)
        return most(Channel::Luminance);
    return std::max({most(Channel::Red), most(Channel::Green), most(Channel::Blue)});
}
