#include "Notifier.h"

#include <QVariantMap>

#include "alert.h"
#include "callDesktop.h"

namespace {

enum Urgency : uchar { Normal = 1, Critical = 2 };

const QString service = QStringLiteral("org.freedesktop.Notifications");

void send(const QString &title, const QString &text, Urgency urgency, const Notifier::List &list = {})
{
    const auto failed = [=](const QDBusMessage &answer) {
        const bool hasFailed = answer.type() == QDBusMessage::ErrorMessage;
        if (hasFailed && urgency == Critical)
            runAlert(nullptr, {.message = title, .information = text, .list = list.text});
        return hasFailed;
    };
    callDesktop(service, "GetCapabilities", {}, [=](const QDBusMessage &answer) {
        if (failed(answer))
            return;
        // Names of files are no markup.
        const bool hasMarkup = answer.arguments().value(0).toStringList().contains("body-markup");
        const QVariantMap hints{{"urgency", QVariant::fromValue(uchar(urgency))}};
        const QString body = list.text.isEmpty() ? text : text + '\n' + list.whereElse;
        callDesktop(service, "Notify",
            {"Vosk", 0U, "org.vosk.vosk", title, hasMarkup ? body.toHtmlEscaped() : body, QStringList(),
                hints, -1},
            failed);
    });
}

} // namespace

void Notifier::notify(const QString &title, const QString &text)
{
    send(title, text, Normal);
}

void Notifier::warn(const QString &title, const QString &text, const List &list)
{
    send(title, text, Critical, list);
}
