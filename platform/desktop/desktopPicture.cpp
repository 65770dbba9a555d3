#include "desktopPicture.h"

#include "callDesktop.h"
#include "text.h"
#include "trustedLinks.h"

#include <cerrno>

#include <fcntl.h>

#include <QDBusUnixFileDescriptor>

void setDesktopPicture(const std::filesystem::path &file, const std::function<void(const QString &)> &failed)
{
    FileDescriptor opened = trustedLinks::open(file, O_PATH);
    if (!opened.isOpen())
        return failed(qt_error_string(errno));
    QDBusUnixFileDescriptor picture;
    picture.giveFileDescriptor(opened.release());

    QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop",
        "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Wallpaper", "SetWallpaperFile");
    call << QString() << QVariant::fromValue(picture) << QVariantMap{{"set-on", "background"}};
    callDesktop(call, [failed](const QDBusMessage &answer) {
        if (answer.type() != QDBusMessage::ReplyMessage)
            failed(text(
                "This desktop doesn't let programs change it. Choose the file in the desktop's settings."));
    });
}
