#include "callDesktop.h"

#include <memory>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QEventLoopLocker>

void callDesktop(const QString &service, const QString &method, const QVariantList &arguments,
    const std::function<void(const QDBusMessage &)> &answered)
{
    const QString path = QLatin1Char('/') + QString(service).replace(QLatin1Char('.'), QLatin1Char('/'));
    QDBusMessage message = QDBusMessage::createMethodCall(service, path, service, method);
    message.setArguments(arguments);
    callDesktop(message, answered);
}

void callDesktop(const QDBusMessage &message, const std::function<void(const QDBusMessage &)> &answered)
{
    const QDBusPendingCall call = QDBusConnection::sessionBus().asyncCall(message);
    // Without a bus nothing ever arrives.
    if (call.isFinished())
        return answered(call.reply());
    auto *watcher = new QDBusPendingCallWatcher(call, QCoreApplication::instance());
    // After the last window has closed, the program ends when nobody waits any more.
    const auto life = std::make_shared<QEventLoopLocker>();
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, watcher, [watcher, answered, life] {
        watcher->deleteLater();
        answered(watcher->reply());
    });
}
