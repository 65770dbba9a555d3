#include "IVSplineCurve.h"

#include <algorithm>

namespace {

// Of the natural cubic spline, which has none at its ends.
std::vector<double> secondDerivatives(const std::vector<QPointF> &points)
{
    const size_t last = points.size() - 1;
    std::vector<double> bends(points.size());
    std::vector<double> ratios(points.size());
    const auto slope = [&](size_t i) {
        return (points[i + 1].y() - points[i].y()) / (points[i + 1].x() - points[i].x());
    };
    for (size_t i = 1; i < last; ++i) {
        const double before = points[i].x() - points[i - 1].x();
        const double after = points[i + 1].x() - points[i].x();
        const double pivot = 2 * (before + after) - before * ratios[i - 1];
        ratios[i] = after / pivot;
        bends[i] = (6 * (slope(i) - slope(i - 1)) - before * bends[i - 1]) / pivot;
    }
    for (size_t i = last; i-- > 1;)
        bends[i] -= ratios[i] * bends[i + 1];
    return bends;
}

} // namespace

IVSplineCurve::IVSplineCurve(std::vector<QPointF> controlPoints)
    : m_points(std::move(controlPoints))
{
    if (m_points.size() < 2)
        m_points = {{0, 0}, {255, 255}};
    m_bends = secondDerivatives(m_points);
}

double IVSplineCurve::at(double x) const
{
    const auto next = std::ranges::upper_bound(m_points, x, {}, &QPointF::x);
    if (next == m_points.begin())
        return std::clamp(m_points.front().y(), 0.0, 255.0);
    if (next == m_points.end())
        return std::clamp(m_points.back().y(), 0.0, 255.0);
    const size_t i = next - m_points.begin();
    const double width = m_points[i].x() - m_points[i - 1].x();
    const double t = (x - m_points[i - 1].x()) / width;
    const double u = 1 - t;
    const double bend = (u * u * u - u) * m_bends[i - 1] + (t * t * t - t) * m_bends[i];
    return std::clamp(u * m_points[i - 1].y() + t * m_points[i].y() + bend * width * width / 6, 0.0, 255.0);
}
