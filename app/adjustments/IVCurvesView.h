#pragma once

#include "EditedCurve.h"
#include "HistogramEditor.h"

#include <array>
#include <functional>

// The tone curve of one channel, with the others faint behind it. With the focus, Space chooses a point, the
// arrows move it, Insert adds one and Delete removes it.
class IVCurvesView : public HistogramEditor {
    Q_OBJECT

public:
    IVCurvesView();

    // The selection stays as long as the channel's curve is the one that was last told.
    void setCurves(const IVImageStandardFilters &filters, IVImageStandardFilters::Channel channel);
    const EditedCurve &currentCurve() const { return m_curve; }
    // Forgets the selection, and a point that was picked but never moved.
    void reset();
    // The new point is told with the next change.
    void insertPointAt(int x);

    QPointF convertPointFromCurveArea(QPointF levels) const;
    QPointF convertPointToCurveArea(QPointF point) const;

Q_SIGNALS:
    void elementsDidChange(); // the selected point, or its place

private:
    void edit(const std::function<void()> &change);
    void showElements();
    std::function<void()> changeForKey(const QKeyEvent &event);
    void paintCurve(QPainter &painter, const EditedCurve::Curve &points) const;

    void paintHandles(QPainter &painter) const override;
    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

    std::array<EditedCurve::Curve, IVImageStandardFilters::ChannelCount> m_stored;
    EditedCurve m_curve;
    bool m_isPointMoving = false;
};
