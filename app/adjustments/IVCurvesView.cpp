#include "IVCurvesView.h"

#include "IVSplineCurve.h"
#include "text.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr QColor curveColors[] = {
    {235, 235, 235}, {235, 235, 235}, {255, 90, 80}, {90, 230, 90}, {100, 160, 255}};

// The middle of the widest gap between two points.
int roomiestLevel(const EditedCurve::Curve &points)
{
    size_t widest = 1;
    const auto gap = [&](size_t i) { return points[i].x() - points[i - 1].x(); };
    for (size_t i = 2; i < points.size(); ++i)
        widest = gap(i) > gap(widest) ? i : widest;
    return int(points[widest].x() - gap(widest) / 2);
}

} // namespace

IVCurvesView::IVCurvesView()
    : HistogramEditor(256, 5)
{
    setFocusPolicy(Qt::StrongFocus);
    setAccessibleName(text("Curves"));
}

void IVCurvesView::setCurves(const IVImageStandardFilters &filters, IVImageStandardFilters::Channel channel)
{
    const bool isSame = channel == this->channel() && filters.curve(channel) == m_stored[size_t(channel)];
    setChannel(channel);
    for (size_t i = 0; i < m_stored.size(); ++i)
        m_stored[i] = filters.curve(IVImageStandardFilters::Channel(i));
    if (!isSame)
        reset();
}

void IVCurvesView::reset()
{
    m_curve = EditedCurve(m_stored[size_t(channel())]);
    m_isPointMoving = false;
    showElements();
}

void IVCurvesView::insertPointAt(int x)
{
    m_curve.insertPointAt(x);
    showElements();
}

void IVCurvesView::edit(const std::function<void()> &change)
{
    const EditedCurve::Curve before = m_curve.points();
    change();
    showElements();
    if (m_curve.points() == before)
        return;
    m_stored[size_t(channel())] = m_curve.points();
    Q_EMIT valueChanged();
}

void IVCurvesView::showElements()
{
    update();
    Q_EMIT elementsDidChange();
}

// A level is one point wide, and stands in the middle of it.
QPointF IVCurvesView::convertPointFromCurveArea(QPointF levels) const
{
    const QRectF area = areaRect();
    return {area.left() + levels.x() + 0.5, area.bottom() - levels.y() - 0.5};
}

QPointF IVCurvesView::convertPointToCurveArea(QPointF point) const
{
    const QRect area = areaRect();
    return {std::floor(point.x()) - area.left(), area.bottom() - std::floor(point.y())};
}

// ---- Pointer and keys

void IVCurvesView::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_isPointMoving = true;
    edit([&] { m_curve.grab(convertPointToCurveArea(event->position())); });
}

void IVCurvesView::mouseMoveEvent(QMouseEvent *event)
{
    if (m_isPointMoving)
        edit([&] { m_curve.drag(convertPointToCurveArea(event->position())); });
}

void IVCurvesView::mouseReleaseEvent(QMouseEvent *)
{
    m_isPointMoving = false;
    edit([this] { m_curve.release(); });
}

// None for keys that are the window's. Without a selected point the arrows step through the pictures; Delete
// is always ours, so that one press too many takes no picture to the trash.
std::function<void()> IVCurvesView::changeForKey(const QKeyEvent &event)
{
    const auto nudge = [this](QPointF offset) -> std::function<void()> {
        if (!m_curve.editingPoint())
            return {};
        return [=, this] { m_curve.nudge(offset); };
    };
    if (event.modifiers() & ~Qt::KeypadModifier)
        return {};
    switch (event.key()) {
    case Qt::Key_Left:
        return nudge({-1, 0});
    case Qt::Key_Right:
        return nudge({1, 0});
    case Qt::Key_Up:
        return nudge({0, 1});
    case Qt::Key_Down:
        return nudge({0, -1});
    case Qt::Key_Space:
        return [this] { m_curve.selectNext(); };
    case Qt::Key_Insert:
        return [this] { m_curve.insertPointAt(roomiestLevel(m_curve.points())); };
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        return [this] { m_curve.removePoint(); };
    default:
        return {};
    }
}

bool IVCurvesView::event(QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride || !changeForKey(*static_cast<QKeyEvent *>(event)))
        return HistogramEditor::event(event);
    event->accept();
    return true;
}

void IVCurvesView::keyPressEvent(QKeyEvent *event)
{
    if (const auto change = changeForKey(*event))
        edit(change);
    else
        event->ignore();
}

// ---- Painting

void IVCurvesView::paintCurve(QPainter &painter, const EditedCurve::Curve &points) const
{
    const IVSplineCurve spline(points);
    QPolygonF line;
    for (int x = 0; x < 256; ++x)
        line.append(convertPointFromCurveArea({double(x), spline.at(x)}));
    painter.drawPolyline(line);
}

void IVCurvesView::paintHandles(QPainter &painter) const
{
    const size_t current = size_t(channel());
    for (size_t i = 0; i < m_stored.size(); ++i) {
        if (i == current || m_stored[i].size() < 2)
            continue;
        QColor faint = curveColors[i];
        faint.setAlphaF(0.6F);
        painter.setPen(faint);
        paintCurve(painter, m_stored[i]);
    }
    const EditedCurve::Curve points = m_curve.points();
    painter.setPen(QPen(curveColors[current], 1.5));
    paintCurve(painter, points);

    painter.setPen(QColor(36, 36, 38));
    for (const QPointF &point : points) {
        painter.setBrush(point == m_curve.editingPoint() ? QColor(255, 128, 0) : curveColors[current]);
        painter.drawEllipse(convertPointFromCurveArea(point), 4, 4);
    }
}
