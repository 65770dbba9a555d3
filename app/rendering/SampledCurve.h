#pragma once

#include <algorithm>

// A function of one value as a table over 0 to 1, read with linear interpolation. Beyond its ends it goes on
// straight.
class SampledCurve {
public:
    // A multiple of 255, so that bytes meet it exactly.
    static constexpr int steps = 1020;

    template <typename Function> explicit SampledCurve(Function function)
    {
        for (int i = 0; i <= steps; ++i)
            m_values[i] = float(function(double(i) / steps));
    }

    float operator()(float value) const
    {
        const float position = value * steps;
        // In this order "not a number" becomes 0.
        const int index = int(std::min(steps - 1.0f, std::max(0.0f, position)));
        return m_values[index] + (position - float(index)) * (m_values[index + 1] - m_values[index]);
    }

    // For curves that mean nothing outside of 0 to 1.
    void applyWithin(float *values, int count) const
    {
#pragma GCC ivdep // the curve isn't part of the pixels
        for (int i = 0; i < count; ++i)
            values[i] = (*this)(std::min(1.0f, std::max(0.0f, values[i])));
    }

private:
    float m_values[steps + 1]; // std::array would keep loops from becoming vectors
};
