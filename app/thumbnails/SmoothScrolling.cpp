/*
 * Drives a scroll bar with an animation whose values are written straight to the bar. Wheel events
 * enter by turn, which either sets the bar at once or starts a movement through scrollBy and
 * scrollTo.
 */
#include "SmoothScrolling.h"

#include <cmath>

#include <QApplication>
#include <QScrollBar>
#include <QWheelEvent>

using namespace std::chrono_literals;

SmoothScrolling::SmoothScrolling(QScrollBar &bar)
    : m_bar(bar)
{
    m_movement.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_movement, &QVariantAnimation::valueChanged, this,
        [this](const QVariant &value) { m_bar.setValue(value.toInt()); });
}

void SmoothScrolling::scrollTo(int value, std::chrono::milliseconds duration)
{
    m_movement.stop();
    m_movement.setStartValue(m_bar.value());
    // Clamped here so that further turns at the end of the range don't add up beyond it.
    m_movement.setEndValue(std::clamp(value, m_bar.minimum(), m_bar.maximum()));
    m_movement.setDuration(int(duration.count()));
    m_movement.start();
}

void SmoothScrolling::scrollBy(int distance)
{
    // With the bar at 20 on its way to 60, another 60 leads to 120, not 80, so quick notches lose
    // nothing.
    const bool isMoving = m_movement.state() == QAbstractAnimation::Running;
    scrollTo((isMoving ? m_movement.endValue().toInt() : m_bar.value()) + distance, 120ms);
}

void SmoothScrolling::finish()
{
    // Jumping to the end of the time sets the bar to the end value.
    if (m_movement.state() == QAbstractAnimation::Running)
        m_movement.setCurrentTime(m_movement.duration());
}

// A touch pad tells pixels, which are followed exactly. A wheel turns in notches, which are made smooth.
void SmoothScrolling::turn(const QWheelEvent &wheel)
{
    const auto along = [this](const QPoint &delta) {
        // A horizontal bar also follows an ordinary wheel, which turns along y.
        const bool isSideways = std::abs(delta.x()) > std::abs(delta.y());
        return m_bar.orientation() == Qt::Horizontal && isSideways ? delta.x() : delta.y();
    };
    constexpr int notch = 120;
    const int angle = along(wheel.angleDelta());
    // With 3 lines and a single step of 20, a notch of 120 gives 60. A positive angle lowers the
    // bar's value, hence the minus signs below.
    const int distance = angle * QApplication::wheelScrollLines() * m_bar.singleStep() / notch;
    if (!wheel.pixelDelta().isNull())
        m_bar.setValue(m_bar.value() - along(wheel.pixelDelta()));
    else if (std::abs(angle) < notch)
        m_bar.setValue(m_bar.value() - distance);
    else
        scrollBy(-distance);
}
