#pragma once

#include <functional>

#include <QElapsedTimer>
#include <QPointF>
#include <QTimer>

class QKeyEvent;

// Scrolls evenly while an arrow key is held.
class KeyScroller {
public:
    // It is given points, to the right and down.
    explicit KeyScroller(std::function<void(QPointF)> scrollBy);

    // These answer whether the key is meant for scrolling.
    bool press(const QKeyEvent &event);
    bool release(const QKeyEvent &event);
    void stop();

private:
    void step();

    const std::function<void(QPointF)> m_scrollBy;
    int m_key = 0;
    QPointF m_velocity; // points a second
    QTimer m_timer;
    QElapsedTimer m_clock;
};
