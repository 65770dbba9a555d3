#include "ResamplingKernel.h"

#include <algorithm>
#include <cmath>

namespace {

// Catmull and Rom's cubic.
double cubic(double distance)
{
    const double d = std::abs(distance);
    if (d >= 2)
        return 0;
    return d < 1 ? (1.5 * d - 2.5) * d * d + 1 : ((-0.5 * d + 2.5) * d - 4) * d + 2;
}

} // namespace

ResamplingKernel::ResamplingKernel(double step)
{
    const double widening = std::max(step, 1.0);
    m_count = 2 * int(std::ceil(2 * widening));
    m_weights.reserve(size_t(places + 1) * m_count);
    std::vector<double> weights(m_count);
    for (int place = 0; place <= places; ++place) {
        double sum = 0;
        for (int k = 0; k < m_count; ++k) {
            weights[k] = cubic((k - m_count / 2 + 1 - double(place) / places) / widening);
            sum += weights[k];
        }
        for (const double weight : weights)
            m_weights.push_back(Pixel{} + float(weight / sum));
    }
}
