#pragma once

#include "IVImageStandardFilters.h"

#include <optional>

// The points of a tone curve under the user's hand, of which one may be selected. Places are levels from 0 to
// 255, y upwards. Whatever is done, x keeps rising from point to point.
class EditedCurve {
public:
    using Curve = IVImageStandardFilters::Curve;
    static constexpr size_t maxNumberOfControlPoints = 30;

    // Fewer than two points stand for the straight line.
    explicit EditedCurve(const Curve &points = {});

    Curve points() const;
    std::optional<QPointF> editingPoint() const;

    // Selects the point near the place, or a new one there, or none when there is no room.
    void grab(QPointF place);
    // An inner point that is dragged out of the square or past a neighbour is left out until it comes back.
    void drag(QPointF place);
    void release();

    void nudge(QPointF offset);
    void removePoint(); // never an end
    void selectNext();
    // Selects a point on the curve at this level: a new one, or a near one that moves there.
    void insertPointAt(int x);

private:
    std::optional<size_t> controlPointNearPoint(QPointF place) const;
    std::optional<size_t> insertControlPoint(QPointF place);
    bool isInner() const;
    double before() const;
    double after() const;
    void moveTo(QPointF place);

    Curve m_points;
    std::optional<size_t> m_selected;
    bool m_isLeftOut = false;
};
