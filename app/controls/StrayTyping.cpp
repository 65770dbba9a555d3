#include "StrayTyping.h"

#include <QKeyEvent>

#include <utility>

namespace {

// Milliseconds. Who pauses so long has seen what there is now.
constexpr quint64 typingPause = 1000;

} // namespace

bool isTyping(const QEvent &event)
{
    if (event.type() != QEvent::ShortcutOverride && event.type() != QEvent::KeyPress)
        return false;
    const auto &key = static_cast<const QKeyEvent &>(event);
    const bool isPlain = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    const bool leaves =
        key.key() == Qt::Key_Escape || key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    return isPlain && !leaves && !key.text().isEmpty();
}

bool StrayTyping::has(const QEvent &event)
{
    if (!isTyping(event))
        return false;
    const quint64 time = static_cast<const QInputEvent &>(event).timestamp();
    m_isStray &= time - std::exchange(m_lastKey, time) < typingPause;
    return m_isStray;
}
