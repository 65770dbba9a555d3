#include "StrayTyping.h"

#include "textCommands.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

#include <utility>

namespace {

// Milliseconds. Who pauses so long has seen what there is now.
constexpr quint64 typingPause = 1000;

} // namespace

StrayTyping::StrayTyping()
{
    qApp->installEventFilter(this);
}

void StrayTyping::pictureHasGone(const QWidget &pane)
{
    m_isStray |= pane.isActiveWindow() && hasCursor(pane);
}

bool StrayTyping::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress)
        m_isStray = false; // the user goes elsewhere
    if (!isTyping(*event))
        return false;
    const quint64 time = static_cast<QInputEvent *>(event)->timestamp();
    m_isStray &= time - std::exchange(m_lastKey, time) < typingPause;
    if (m_isStray)
        event->accept();
    return m_isStray;
}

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
