#include "VoskApplication.h"

#include <QIcon>

VoskApplication::VoskApplication(int &argc, char **argv)
    : QApplication(argc, argv)
{
    setDesktopFileName("org.vosk.vosk");
    setApplicationDisplayName("Vosk");
    setWindowIcon(QIcon(":/vosk.svg"));
}

void VoskApplication::terminate()
{
    m_isTerminating = true;
    closeAllWindows();
    exit();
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
