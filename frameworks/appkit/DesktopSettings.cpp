#include "DesktopSettings.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QEvent>
#include <QWidget>

namespace {

constexpr int longestWait = 100; // milliseconds, for the first window
constexpr int usualTimeout = -1;

} // namespace

DesktopSettings::DesktopSettings(const QStringList &groups, QObject *parent)
    : QObject(parent)
    , m_groups(groups)
{
    if (!QDBusConnection::sessionBus().isConnected())
        return;
    ask(longestWait);
    qApp->installEventFilter(this);
}

void DesktopSettings::ask(int milliseconds)
{
    auto question = QDBusMessage::createMethodCall(service, path, interface, QStringLiteral("ReadAll"));
    question << m_groups;
    m_answer =
        new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question, milliseconds), this);
    connect(m_answer, &QDBusPendingCallWatcher::finished, this, &DesktopSettings::take);
}

void DesktopSettings::take(QDBusPendingCallWatcher *answer)
{
    answer->deleteLater();
    if (answer->error().type() == QDBusError::NoReply)
        return ask(usualTimeout);
    const auto groups = qdbus_cast<QMap<QString, QVariantMap>>(answer->reply().arguments().value(0));
    for (auto group = groups.begin(); group != groups.end(); ++group) {
        for (auto setting = group->begin(); setting != group->end(); ++setting)
            Q_EMIT told(group.key(), setting.key(), *setting);
    }
}

bool DesktopSettings::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && watched->isWidgetType()
        && static_cast<QWidget *>(watched)->isWindow()) {
        qApp->removeEventFilter(this);
        if (m_answer)
            m_answer->waitForFinished();
    }
    return false;
}
