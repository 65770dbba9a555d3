#include "VoskApplication.h"

#include <utility>

#include <QDropEvent>
#include <QIcon>

namespace {

// Of a drag from another program, GNOME 43 doesn't tell an action that it has told that program before. Where
// Qt 6.4 then reports the end of the drop, GNOME ends this program; not so once the drag has left the window.
void letDragLeave([[maybe_unused]] const QDropEvent &drop)
{
#if QT_VERSION < QT_VERSION_CHECK(6, 5, 0)
    if (!drop.source() && QGuiApplication::platformName().startsWith("wayland"))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
#endif
}

} // namespace

VoskApplication::VoskApplication(int &argc, char **argv)
    : QApplication(argc, argv)
{
    setDesktopFileName("org.vosk.vosk");
    setApplicationDisplayName("Vosk");
    setWindowIcon(QIcon(":/vosk.svg"));
    // Under Wayland, Qt 6.4 takes the menus out of the windows without giving them to KDE's panel.
    setAttribute(Qt::AA_DontUseNativeMenuBar,
        QT_VERSION < QT_VERSION_CHECK(6, 5, 0) && platformName().startsWith("wayland"));
}

void VoskApplication::terminate()
{
    m_isTerminating = true;
    closeAllWindows();
    exit();
}

bool VoskApplication::event(QEvent *event)
{
    if (event->type() == QEvent::Quit && mayQuit && !m_isTerminating && !m_mayQuit) {
        if (!std::exchange(m_isAsking, true)) {
            m_mayQuit = mayQuit();
            m_isAsking = false;
            removePostedEvents(this, QEvent::Quit); // the question may have been the last window
        }
        if (!m_mayQuit) {
            event->ignore();
            return true;
        }
    }
    const bool isHandled = QApplication::event(event);
    if (event->type() == QEvent::Quit && !event->isAccepted())
        m_mayQuit = false; // a window stays open
    return isHandled;
}

// Ending here would cost the user what isn't saved and what is being copied.
bool VoskApplication::notify(QObject *receiver, QEvent *event)
{
    try {
        const bool isHandled = QApplication::notify(receiver, event);
        if (event->type() == QEvent::Drop && receiver->isWindowType())
            letDragLeave(*static_cast<QDropEvent *>(event));
        return isHandled;
    } catch (const std::exception &error) {
        qCritical("Unexpected failure: %s", error.what());
        return false;
    }
}
