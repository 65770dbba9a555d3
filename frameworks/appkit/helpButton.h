#pragma once

#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QUrl>

// The program's help book answers addresses of this scheme, by QDesktopServices::setUrlHandler.
inline constexpr const char *helpScheme = "help";

// "#shortcuts"
inline void showAnchorHelp(const QString &anchor)
{
    QDesktopServices::openUrl(QUrl(QString(helpScheme) + ":index" + anchor));
}

inline void addHelpButton(QDialogButtonBox &buttons, const QString &anchor)
{
    buttons.addButton(QDialogButtonBox::Help);
    QObject::connect(
        &buttons, &QDialogButtonBox::helpRequested, &buttons, [anchor] { showAnchorHelp(anchor); });
}
