#include "KeyScroller.h"

#include "DisplayPrefs.h"

#include <chrono>

#include <QGuiApplication>
#include <QKeyEvent>

namespace {

// Points a second.
constexpr double speed = 500;
constexpr double speedWithShift = 1500;
constexpr std::chrono::milliseconds interval{16};

QPointF direction(int key)
{
    switch (key) {
    case Qt::Key_Left:
        return {-1, 0};
    case Qt::Key_Right:
        return {1, 0};
    case Qt::Key_Up:
        return {0, -1};
    case Qt::Key_Down:
        return {0, 1};
    default:
        return {};
    }
}

} // namespace

KeyScroller::KeyScroller(std::function<void(QPointF)> scrollBy)
    : m_scrollBy(std::move(scrollBy))
{
    m_timer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this] { step(); });
    // The key's release goes to whoever has the focus then.
    QObject::connect(qApp, &QGuiApplication::focusObjectChanged, &m_timer, [this] { stop(); });
}

bool KeyScroller::press(const QKeyEvent &event)
{
    const bool isMeant =
        event.modifiers() & ~Qt::KeypadModifier || DisplayPrefs::sharedPrefs().scrollWithArrowKeys();
    if (direction(event.key()).isNull() || !isMeant)
        return false;
    if (event.key() != m_key) {
        m_key = event.key();
        m_velocity = direction(m_key) * (event.modifiers() & Qt::ShiftModifier ? speedWithShift : speed);
        m_clock.start();
        m_timer.start(interval);
    }
    return true;
}

bool KeyScroller::release(const QKeyEvent &event)
{
    if (event.key() != m_key)
        return false;
    if (!event.isAutoRepeat()) {
        step(); // the shortest tap moves as well
        stop();
    }
    return true;
}

void KeyScroller::stop()
{
    m_key = 0;
    m_timer.stop();
}

// By the time that has passed, so that a busy moment doesn't slow it down.
void KeyScroller::step()
{
    m_scrollBy(m_velocity * double(m_clock.restart()) / 1000);
}
