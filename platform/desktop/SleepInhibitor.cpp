#include "SleepInhibitor.h"

#include "callDesktop.h"

#include <optional>

#include <QCoreApplication>

namespace {

constexpr char screenSaver[] = "org.freedesktop.ScreenSaver";

} // namespace

struct SleepInhibitor::Grant {
    ~Grant()
    {
        // The desktop forgets by itself what a program asked for that has ended.
        if (cookie && !QCoreApplication::closingDown())
            callDesktop(screenSaver, "UnInhibit", {*cookie}, [](const QDBusMessage &) {});
    }

    std::optional<uint> cookie;
};

SleepInhibitor::SleepInhibitor(const QString &reason)
    : m_grant(std::make_shared<Grant>())
{
    callDesktop(screenSaver, "Inhibit", {"Vosk", reason}, [grant = m_grant](const QDBusMessage &answer) {
        if (answer.type() == QDBusMessage::ReplyMessage)
            grant->cookie = answer.arguments().value(0).toUInt();
    });
}
