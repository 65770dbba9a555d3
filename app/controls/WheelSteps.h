#pragma once

#include <QWheelEvent>

// Counts whole notches, also of wheels and touch pads that report fractions. Up is positive.
class WheelSteps {
public:
    int add(const QWheelEvent &event)
    {
        // With Alt held, the wheel turns sideways on some desktops.
        const QPoint turn = event.angleDelta();
        const int delta = turn.y() ? turn.y() : turn.x();
        if (event.timestamp() - m_lastTime > pause || (delta > 0) != (m_rest > 0))
            m_rest = 0;
        m_lastTime = event.timestamp();
        m_rest += delta;
        const int steps = m_rest / notch;
        m_rest %= notch;
        return steps;
    }

private:
    static constexpr int notch = 120;
    static constexpr quint64 pause = 400; // milliseconds

    int m_rest = 0;
    quint64 m_lastTime = 0;
};
