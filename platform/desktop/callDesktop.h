#pragma once

#include <functional>

#include <QDBusMessage>
#include <QString>
#include <QVariantList>

// Asks a service of the desktop something through the user's D-Bus. The path of its object and the interface
// bear the service's name, as usual. The answer, or the error of a service that isn't there, comes on the
// main thread.
void callDesktop(const QString &service, const QString &method, const QVariantList &arguments,
    const std::function<void(const QDBusMessage &answer)> &answered);
// The same for a service that names them otherwise.
void callDesktop(
    const QDBusMessage &message, const std::function<void(const QDBusMessage &answer)> &answered);
