#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QVariantMap>

// For a test that plays the desktop's portal: answers what a program has asked of it by this call, and
// returns the request's path.
inline QDBusObjectPath answerRequest(
    QDBusConnection desktop, const QDBusMessage &call, const QVariantMap &options, uint response)
{
    const QString request = call.path() + "/request/" + call.service().mid(1).replace('.', '_') + '/'
        + options["handle_token"].toString();
    desktop.send(QDBusMessage::createSignal(request, "org.freedesktop.portal.Request", "Response")
        << response << QVariantMap());
    return QDBusObjectPath(request);
}
