#include "desktopPicture.h"

#include "callDesktop.h"
#include "text.h"

#include <cerrno>

#include <fcntl.h>

#include <QDBusUnixFileDescriptor>

void setDesktopPicture(const std::filesystem::path &file, const std::function<void(const QString &)> &failed)
{
    const int opened = open(file.c_str(), O_PATH | O_CLOEXEC);
    if (opened < 0)
        return failed(qt_error_string(errno));
    QDBusUnixFileDescriptor picture;
    picture.giveFileDescriptor(opened);

    QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop",
        "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Wallpaper", "SetWallpaperFile");
    call << QString() << QVariant::fromValue(picture) << QVariantMap{{"set-on", "background"}};
    callDesktop(call, [failed](const QDBusMessage &answer) {
        if (answer.type() != QDBusMessage::ReplyMessage)
            failed(text(
                "This desktop doesn't let programs change it. Choose the file in the desktop's settings."));
    });
}
