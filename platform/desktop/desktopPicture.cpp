#include "desktopPicture.h"

#include "askPortal.h"
#include "desktops.h"
#include "fileUrls.h"
#include "text.h"
#include "trustedLinks.h"

#include <cerrno>
#include <utility>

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

// For the shell, where the portal can't: "$1" is the file, "$2" its URL, "$3" the number of the screen and
// "$4" its name. The second of KDE's is for Plasma 5, and refuses names with an apostrophe.
const char *pictureCommand()
{
    constexpr std::pair<const char *, const char *> commands[] = {
        {"KDE",
            "busctl --user call org.kde.plasmashell /PlasmaShell org.kde.PlasmaShell "
            "setWallpaper 'sa{sv}u' org.kde.image 1 Image s \"$2\" \"$3\" "
            "|| plasma-apply-wallpaperimage \"$1\""},
        {"LXQt", "pcmanfm-qt --set-wallpaper \"$1\""},
        {"MATE", "gsettings set org.mate.background picture-filename \"$1\""},
        {"XFCE",
            "xfconf-query -c xfce4-desktop -p \"/backdrop/screen0/monitor$4/workspace0/last-image\" "
            "-n -t string -s \"$1\""},
    };
    for (const auto &[desktop, command] : commands) {
        if (desktops::isRunning(desktop))
            return command;
    }
    return "false";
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
            {"-c", pictureCommand(), "sh", QString::fromStdString(file),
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
