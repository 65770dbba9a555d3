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
    m_stroke = IVUndoManager::NoGesture;
    if (std::exchange(m_id, IVUndoManager::NoGesture) != IVUndoManager::NoGesture)
        IVEditingManager::defaultEditingManager().saveSoon();
}

bool UndoGesture::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::KeyPress: {
        if (QGuiApplication::mouseButtons())
            break;
        const auto &key = *static_cast<QKeyEvent *>(event);
        const bool isRepeat = key.isAutoRepeat() || m_released.isRepeatedBy(key);
        if (!isRepeat || m_stroke == IVUndoManager::NoGesture) {
            end();
            m_stroke = IVUndoManager::sharedUndoManager().newGesture();
        }
        m_id = m_stroke;
        break;
    }
    case QEvent::KeyRelease: {
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.isAutoRepeat() || QGuiApplication::mouseButtons())
            break;
        const int stroke = m_stroke;
        end();
        m_stroke = stroke;
        m_released = ReleasedKey(key);
        break;
    }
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
