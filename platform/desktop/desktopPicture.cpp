#include "desktopPicture.h"

#include "askPortal.h"
#include "desktops.h"
#include "fileUrls.h"
#include "text.h"
#include "trustedLinks.h"

#include <cerrno>

#include <fcntl.h>

#include <QDBusUnixFileDescriptor>
#include <QGuiApplication>
#include <QProcess>
#include <QScreen>
#include <QUrl>

namespace {

QString notAllowed()
{
    return text("This desktop doesn't let programs change it. Choose the file in the desktop's settings.");
}

// On each screen, since some desktops have a picture for each.
void setByCommand(const std::filesystem::path &file, const std::function<void(const QString &)> &failed)
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    for (int i = 0; i < screens.size(); ++i) {
        auto *shell = new QProcess(qApp);
        QObject::connect(shell, &QProcess::finished, shell, [=](int status) {
            shell->deleteLater();
            if (status != 0 && i == 0)
                failed(notAllowed());
        });
        shell->start("sh",
            {"-c", desktops::pictureCommand(), "sh", QString::fromStdString(file),
                QString::fromLatin1(urlOf(file).toEncoded()), QString::number(i), screens[i]->name()});
    }
}

} // namespace

void setDesktopPicture(const std::filesystem::path &file, const std::function<void(const QString &)> &failed)
{
    FileDescriptor opened = trustedLinks::open(file, O_PATH);
    if (!opened.isOpen())
        return failed(qt_error_string(errno));
    QDBusUnixFileDescriptor picture;
    picture.giveFileDescriptor(opened.release());

    askPortal("org.freedesktop.portal.Wallpaper", "SetWallpaperFile",
        {QString(), QVariant::fromValue(picture)}, {{"set-on", "background"}}, [=](bool isRefused) {
            if (isRefused)
                failed(notAllowed());
            else
                setByCommand(file, failed);
        });
}
