#include "askPortal.h"

#include "DesktopSettings.h"
#include "callDesktop.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QPointer>
#include <QUuid>

namespace {

using RequestFailed = std::function<void(bool isRefused)>;

class PortalRequest : public QObject {
    Q_OBJECT
public:
    explicit PortalRequest(const RequestFailed &failed)
        : QObject(QCoreApplication::instance())
        , m_failed(failed)
    {
    }

public Q_SLOTS:
    void arrive(uint response)
    {
        constexpr uint failed = 2; // else it is done, or the user has cancelled it
        deleteLater();
        if (response == failed)
            m_failed(true);
    }

private:
    const RequestFailed m_failed;
};

} // namespace

void askPortal(const QString &interface, const QString &method, QVariantList arguments, QVariantMap options,
    const RequestFailed &failed)
{
    const QString path = DesktopSettings::path;
    // The request's path is known beforehand, so that no answer can come too early.
    QDBusConnection bus = QDBusConnection::sessionBus();
    const QString token = "vosk" + QUuid::createUuid().toString(QUuid::Id128);
    const QString requestPath = path + "/request/" + bus.baseService().mid(1).replace('.', '_') + '/' + token;
    auto *request = new PortalRequest(failed);
    bus.connect({}, requestPath, "org.freedesktop.portal.Request", "Response", request, SLOT(arrive(uint)));

    options["handle_token"] = token;
    QDBusMessage call = QDBusMessage::createMethodCall(DesktopSettings::service, path, interface, method);
    call.setArguments(arguments << options);
    callDesktop(call, [failed, request = QPointer(request)](const QDBusMessage &answer) {
        if (answer.type() == QDBusMessage::ReplyMessage || !request)
            return;
        delete request;
        failed(false);
    });
}

#include "askPortal.moc"
