#include "VoskApplication.h"

#include <utility>

#include <QIcon>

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
        return QApplication::notify(receiver, event);
    } catch (const std::exception &error) {
        qCritical("Unexpected failure: %s", error.what());
        return false;
    }
}
