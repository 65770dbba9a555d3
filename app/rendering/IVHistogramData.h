#pragma once

#include "RenderImage.h"

#include <array>
#include <stop_token>

// How often each value occurs in a picture.
class IVHistogramData {
public:
    using Counts = std::array<uint64_t, 256>;
    enum class Channel { Red, Green, Blue, Luminance };
    // The numbers stand in the settings.
    enum class Type { RGB = 0, Luminance = 1, Red = 2, Green = 3, Blue = 4 };

    static constexpr QSize countedSize{500, 500};

    IVHistogramData() = default;
    // Counts the picture at a size that is quick to count. Transparent pixels don't count.
    explicit IVHistogramData(RenderImage image, std::stop_token stop = {});

    const Counts &counts(Channel channel) const { return m_counts[size_t(channel)]; }
    void smoothHistogram();
    // The count that reaches the top. Single colours share it, so that they can be compared.
    uint64_t getHistogramMaxForType(Type type) const;

private:
    std::array<Counts, 4> m_counts = {};
};
