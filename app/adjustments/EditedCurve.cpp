#include "EditedCurve.h"

#include "IVSplineCurve.h"

#include <QLineF>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Within this distance a point is caught, and by this much it keeps away from its neighbours.
constexpr double pointDistance = 10;

QPointF withinSquare(QPointF place)
{
    return {std::clamp(place.x(), 0.0, 255.0), std::clamp(place.y(), 0.0, 255.0)};
}

} // namespace

EditedCurve::EditedCurve(const Curve &points)
    : m_points(IVSplineCurve(points).controlPoints())
{
}

EditedCurve::Curve EditedCurve::points() const
{
    Curve active = m_points;
    if (m_isLeftOut)
        active.erase(active.begin() + *m_selected);
    return active;
}

std::optional<QPointF> EditedCurve::editingPoint() const
{
    return m_selected && !m_isLeftOut ? std::optional(m_points[*m_selected]) : std::nullopt;
}

void EditedCurve::grab(QPointF place)
{
    release();
    m_selected = controlPointNearPoint(place);
    if (m_selected)
        return;
    m_selected = insertControlPoint(place);
    drag(place);
}

void EditedCurve::drag(QPointF place)
{
    if (!m_selected)
        return;
    const double x = withinSquare(place).x();
    const bool hasRoom = x > before() && std::max(x, before() + pointDistance) < after();
    m_isLeftOut = isInner() && (place.y() < -2 || place.y() >= 257 || !hasRoom);
    if (!m_isLeftOut)
        moveTo(place);
}

void EditedCurve::release()
{
    if (m_isLeftOut)
        removePoint();
}

void EditedCurve::nudge(QPointF offset)
{
    if (const auto point = editingPoint())
        moveTo(*point + offset);
}

void EditedCurve::removePoint()
{
    if (!isInner())
        return;
    m_points.erase(m_points.begin() + *m_selected);
    m_selected.reset();
    m_isLeftOut = false;
}

void EditedCurve::selectNext()
{
    release();
    m_selected = m_selected ? (*m_selected + 1) % m_points.size() : 0;
}

void EditedCurve::insertPointAt(int x)
{
    release();
    const QPointF place(x, std::round(IVSplineCurve(m_points).at(x)));
    if ((m_selected = controlPointNearPoint(place))) {
        if (x > before() && x < after())
            m_points[*m_selected] = place;
    } else if (std::ranges::count(m_points, x, &QPointF::x) == 0) {
        m_selected = insertControlPoint(place);
    }
}

std::optional<size_t> EditedCurve::controlPointNearPoint(QPointF place) const
{
    const auto distance = [place](QPointF point) { return QLineF(point, place).length(); };
    const auto nearest = std::ranges::min_element(m_points, {}, distance);
    return distance(*nearest) <= pointDistance ? std::optional<size_t>(nearest - m_points.begin())
                                               : std::nullopt;
}

std::optional<size_t> EditedCurve::insertControlPoint(QPointF place)
{
    if (m_points.size() >= maxNumberOfControlPoints || place.x() <= m_points.front().x()
        || place.x() >= m_points.back().x())
        return {};
    const auto inserted =
        m_points.insert(std::ranges::upper_bound(m_points, place.x(), {}, &QPointF::x), place);
    return inserted - m_points.begin();
}

bool EditedCurve::isInner() const
{
    return m_selected && *m_selected > 0 && *m_selected + 1 < m_points.size();
}

// The x of the selected point's neighbours.
double EditedCurve::before() const
{
    return *m_selected > 0 ? m_points[*m_selected - 1].x() : -std::numeric_limits<double>::infinity();
}

double EditedCurve::after() const
{
    return *m_selected + 1 < m_points.size() ? m_points[*m_selected + 1].x()
                                             : std::numeric_limits<double>::infinity();
}

// Between neighbours that stand too close, a point only goes up and down.
void EditedCurve::moveTo(QPointF place)
{
    place = withinSquare(place);
    const double x = std::min(std::max(place.x(), before() + pointDistance), after() - pointDistance);
    QPointF &point = m_points[*m_selected];
    point = {x > before() && x >= 0 && x <= 255 ? x : point.x(), place.y()};
}
