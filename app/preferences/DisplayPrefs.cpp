#include "DisplayPrefs.h"

#include <QGuiApplication>
#include <QScreen>

QScreen *DisplayPrefs::selectedPreviewScreen() const
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    const int index = selectedPreviewScreenIndex();
    return index >= 0 && index < screens.size() ? screens[index] : screens.value(0);
}
