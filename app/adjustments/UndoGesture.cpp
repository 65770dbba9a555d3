#include "UndoGesture.h"

#include "IVEditingManager.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWidget>

#include <utility>

void UndoGesture::observe(QWidget *control)
{
    control->installEventFilter(this);
}

void UndoGesture::end()
{
    if (std::exchange(m_id, IVUndoManager::NoGesture) != IVUndoManager::NoGesture)
        IVEditingManager::defaultEditingManager().saveSoon();
}

bool UndoGesture::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        if (static_cast<QKeyEvent *>(event)->isAutoRepeat() || QGuiApplication::mouseButtons())
            break;
        end();
        if (event->type() == QEvent::KeyPress)
            m_id = IVUndoManager::sharedUndoManager().newGesture();
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        m_id = IVUndoManager::sharedUndoManager().newGesture();
        break;
    case QEvent::MouseMove:
        return m_id == IVUndoManager::NoGesture && static_cast<QMouseEvent *>(event)->buttons();
    case QEvent::MouseButtonRelease:
        end();
        break;
    case QEvent::FocusOut: // the key is released elsewhere
        if (!QGuiApplication::mouseButtons())
            end();
        break;
    default:
        break;
    }
    return false;
}
