#include "PointerShape.h"

#include <QCursor>
#include <QEvent>
#include <QGuiApplication>
#include <QWindow>

PointerShape::PointerShape()
{
    if (QGuiApplication::platformName().startsWith("wayland"))
        qApp->installEventFilter(this);
}

bool PointerShape::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWindowType())
        return false;
    if (event->type() == QEvent::Enter) {
        m_window = static_cast<QWindow *>(watched);
    } else if (event->type() == QEvent::Leave && watched == m_window) {
        m_window.clear();
    } else if (event->type() == QEvent::CursorChange && m_window && watched != m_window) {
        // Qt passes on no shape that the window has already.
        const QCursor shape = m_window->cursor();
        m_window->setCursor(shape.shape() == Qt::BlankCursor ? Qt::ArrowCursor : Qt::BlankCursor);
        m_window->setCursor(shape);
    }
    return false;
}
