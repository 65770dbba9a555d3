#pragma once

#include <vector>

#include <QPointF>

// The smooth curve through the points of a tone curve. It runs flat beyond the first and the last one.
class IVSplineCurve {
public:
    // In the square from 0 to 255, with rising x. Fewer than two points make the straight line that changes
    // nothing.
    explicit IVSplineCurve(std::vector<QPointF> controlPoints);

    const std::vector<QPointF> &controlPoints() const { return m_points; }
    // Limited to 0 to 255.
    double at(double x) const;

private:
    std::vector<QPointF> m_points;
    std::vector<double> m_bends; // second derivatives at the points
};
