#include "ViewerInput.h"

#include "KXWindowController.h"
#include "textCommands.h"

#include <QHash>
#include <QKeyEvent>
#include <QSet>

namespace {

// One turn of the wheel is one image; only who goes on turning moves on.
constexpr quint64 wheelPause = 400; // milliseconds

QString commandFor(int key)
{
    static const QHash<int, QString> commands{
        {Qt::Key_Enter, "viewImageEvent"},
        {Qt::Key_Return, "viewImageEvent"},
        {Qt::Key_Escape, "performEsc"},
        {Qt::Key_Space, "playOrPause"},
        {Qt::Key_Left, "prevImage"},
        {Qt::Key_Right, "nextImage"},
        {Qt::Key_Up, "moveUp"},
        {Qt::Key_Down, "moveDown"},
        {Qt::Key_PageUp, "prevTenImage"},
        {Qt::Key_PageDown, "nextTenImage"},
        {Qt::Key_J, "rewind"},
        {Qt::Key_K, "stopMovie"},
        {Qt::Key_L, "fastForward"},
        // A remote control
        {Qt::Key_MediaPrevious, "prevImage"},
        {Qt::Key_MediaNext, "nextImage"},
        {Qt::Key_MediaPlay, "playKey"},
        {Qt::Key_MediaTogglePlayPause, "playKey"},
    };
    return commands.value(key);
}

// A held key only goes on through pictures and movies. The Return that has opened the viewer must not leave
// it again, nor the Escape of a dialog close it.
bool repeats(const QString &command)
{
    static const QSet<QString> once{"viewImageEvent", "performEsc", "playOrPause", "playKey", "stopMovie"};
    return !once.contains(command);
}

} // namespace

ViewerInput::ViewerInput(KXWindowController &window, QWidget &canvas)
    : QObject(&window)
    , m_window(window)
    , m_canvas(canvas)
{
    window.installEventFilter(this);
}

// What no widget has taken comes up to the window.
bool ViewerInput::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::KeyPress)
        return keyPressed(*static_cast<QKeyEvent *>(event));
    if (event->type() == QEvent::Wheel)
        wheelTurned(*static_cast<QWheelEvent *>(event));
    return false;
}

bool ViewerInput::keyPressed(const QKeyEvent &event)
{
    const QString command = commandFor(event.key());
    if (command.isEmpty() || event.modifiers() & ~Qt::KeypadModifier)
        return false;
    // Fields pass on keys that were meant for them: Return, which stores what was typed. Escape leaves them.
    if (hasCursor(m_window))
        return command != "performEsc";
    if (!event.isAutoRepeat() || (repeats(command) && !isBehind()))
        run(command);
    return true;
}

void ViewerInput::wheelTurned(const QWheelEvent &event)
{
    // An inspector that is scrolled to its end passes the wheel on as well.
    const bool isOverCanvas =
        m_canvas.rect().contains(m_canvas.mapFrom(&m_window, event.position().toPoint()));
    const int steps = isOverCanvas && event.angleDelta().y() != 0 ? m_wheel.add(event) : 0;
    if (steps == 0)
        return;
    const quint64 time = event.timestamp();
    const bool isFirst = time - m_lastTurn > wheelPause;
    if (isFirst)
        m_firstTurn = time;
    else if (time - m_firstTurn < wheelPause)
        return;
    m_lastTurn = time;
    run(steps > 0 ? "prevImage" : "nextImage");
}

// The window under the pointer need not be the one that has the keys.
void ViewerInput::run(const QString &command)
{
    if (const Command *found = m_window.command(command); found->canRun())
        found->run();
}
