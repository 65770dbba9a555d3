#include "Notifier.h"

#include "support.h"

#include <QDBusConnection>
#include <QDBusVariant>
#include <QVariantMap>

namespace {

class Notifications : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Notifications")

public:
    QStringList shown;

public Q_SLOTS:
    QStringList GetCapabilities() { return {"body", "body-markup"}; }

    uint Notify(const QString &, uint, const QString &, const QString &title, const QString &text,
        const QStringList &, const QVariantMap &hints, int)
    {
        shown.append(title + '|' + text + '|' + QString::number(hints["urgency"].toInt()));
        return 1;
    }
};

} // namespace

TEST(Notifier, ShowsNamesAsTheyAre)
{
    const SessionBus bus;
    Notifications notifications;
    QDBusConnection desktop = QDBusConnection::connectToBus(bus.address(), "desktop");
    desktop.registerObject("/org/freedesktop/Notifications", &notifications, QDBusConnection::ExportAllSlots);
    ASSERT_TRUE(desktop.registerService("org.freedesktop.Notifications"));

    Notifier::notify("Copy completed", "a.jpg");
    Notifier::warn("Copy failed", "<b>&.jpg");
    EXPECT_TRUE(waitFor([&] { return notifications.shown.size() == 2; }));
    EXPECT_EQ(
        notifications.shown, QStringList({"Copy completed|a.jpg|1", "Copy failed|&lt;b&gt;&amp;.jpg|2"}));
}

#include "NotifierTest.moc"
