#pragma once

#include <chrono>

#include <QVariantAnimation>

class QScrollBar;
class QWheelEvent;

// Moves a view by its scroll bar, and takes a moment for what would be a jump.
class SmoothScrolling : public QObject {
    Q_OBJECT
public:
    explicit SmoothScrolling(QScrollBar &bar);

    void scrollTo(int value, std::chrono::milliseconds duration);
    // Further from where a running movement leads.
    void scrollBy(int distance);
    void turn(const QWheelEvent &wheel);

    void finish(); // at once
    void stop() { m_movement.stop(); }

private:
    QScrollBar &m_bar;
    QVariantAnimation m_movement;
};
