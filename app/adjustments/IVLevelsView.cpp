#include "IVLevelsView.h"

#include "text.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

using LevelsRange = IVImageStandardFilters::Range;

constexpr struct LevelsHandle {
    LevelsRange IVLevelsView::Levels::*side;
    double LevelsRange::*value;
    int grey;

    bool isInput() const { return side == &IVLevelsView::Levels::in; }
} levelsHandles[] = {
    {&IVLevelsView::Levels::in, &LevelsRange::min, 20},
    {&IVLevelsView::Levels::in, &LevelsRange::mid, 140},
    {&IVLevelsView::Levels::in, &LevelsRange::max, 250},
    {&IVLevelsView::Levels::out, &LevelsRange::min, 20},
    {&IVLevelsView::Levels::out, &LevelsRange::max, 250},
};
constexpr int levelsHandleCount = std::size(levelsHandles);
constexpr double levelsReach = 10; // points from a handle within which it is caught

// Black and white stay two levels apart, and the middle keeps its share of the way between them.
LevelsRange withValue(LevelsRange range, double LevelsRange::*value, double level)
{
    const double share = range.max > range.min ? (range.mid - range.min) / (range.max - range.min) : 0.5;
    if (value == &LevelsRange::mid)
        return {range.min, std::min(std::max(level, range.min), range.max), range.max};
    if (value == &LevelsRange::min)
        range.min = std::min(std::max(level, 0.0), range.max - 2);
    else
        range.max = std::max(std::min(level, 255.0), range.min + 2);
    range.mid = std::lerp(range.min, range.max, share);
    return range;
}

} // namespace

IVLevelsView::IVLevelsView()
    : HistogramEditor(100, 13)
{
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(text("Levels"));
}

void IVLevelsView::setLevels(const Levels &levels)
{
    m_levels = levels;
    update();
}

double IVLevelsView::valueOf(int handle) const
{
    return m_levels.*levelsHandles[handle].side.*levelsHandles[handle].value;
}

// The nearest of the pointer's row. Of two in one place, the pointer's side decides.
std::optional<int> IVLevelsView::handleNear(QPointF point) const
{
    const QRectF area = areaRect();
    std::optional<int> found;
    double nearest = levelsReach;
    for (int i = 0; i < levelsHandleCount; ++i) {
        const bool isInRow =
            levelsHandles[i].isInput() ? point.y() > area.bottom() - 4 : point.y() < area.top() + 4;
        const double distance = std::abs(area.left() + valueOf(i) + i / 100.0 - point.x());
        if (isInRow && distance <= nearest) {
            nearest = distance;
            found = i;
        }
    }
    return found;
}

void IVLevelsView::moveHandle(double level)
{
    const LevelsHandle &handle = levelsHandles[m_handle];
    const double before = valueOf(m_handle);
    const LevelsRange moved = withValue(m_levels.*handle.side, handle.value, level);
    if (moved.*handle.value == before)
        return;
    m_levels.*handle.side = moved;
    update();
    Q_EMIT valueChanged();
}

void IVLevelsView::mousePressEvent(QMouseEvent *event)
{
    const std::optional<int> handle = handleNear(event->position());
    if (!handle || event->button() != Qt::LeftButton)
        return;
    m_handle = *handle;
    m_grabOffset = event->position().x() - valueOf(m_handle);
    update();
}

void IVLevelsView::mouseMoveEvent(QMouseEvent *event)
{
    if (m_grabOffset)
        moveHandle(std::round(event->position().x() - *m_grabOffset));
}

void IVLevelsView::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Left:
        return moveHandle(std::ceil(valueOf(m_handle)) - 1);
    case Qt::Key_Right:
        return moveHandle(std::floor(valueOf(m_handle)) + 1);
    case Qt::Key_Up:
    case Qt::Key_Down:
        m_handle =
            (m_handle + (event->key() == Qt::Key_Down ? 1 : levelsHandleCount - 1)) % levelsHandleCount;
        return update();
    default:
        event->ignore();
    }
}

void IVLevelsView::paintHandles(QPainter &painter) const
{
    const QRectF area = areaRect();
    const double left = area.left() + 0.5;
    painter.setPen(QColor(179, 179, 179));
    for (const auto value : {&LevelsRange::min, &LevelsRange::mid, &LevelsRange::max})
        painter.drawLine(
            QLineF(left + m_levels.in.*value, area.bottom(), left + m_levels.out.*value, area.top()));

    for (int i = 0; i < levelsHandleCount; ++i) {
        const LevelsHandle &handle = levelsHandles[i];
        const QPolygonF marker({{0, 0.5}, {4, 5.5}, {4, 10.5}, {-4, 10.5}, {-4, 5.5}});
        const QTransform place(1, 0, 0, handle.isInput() ? 1 : -1, left + std::round(valueOf(i)),
            handle.isInput() ? area.bottom() : area.top());
        painter.setPen(
            hasFocus() && i == m_handle ? QPen(palette().highlight(), 2) : QPen(QColor(120, 120, 120)));
        painter.setBrush(QColor(handle.grey, handle.grey, handle.grey));
        painter.drawPolygon(place.map(marker));
    }
}
