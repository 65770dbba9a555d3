#pragma once

#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QVariant>

class QDBusPendingCallWatcher;

// Asks the desktop's portal for settings.
class DesktopSettings : public QObject {
    Q_OBJECT

public:
    static constexpr char service[] = "org.freedesktop.portal.Desktop";
    static constexpr char path[] = "/org/freedesktop/portal/desktop";
    static constexpr char interface[] = "org.freedesktop.portal.Settings";

    // The first window waits a moment for the answer, which had time to come while the window was made. A
    // slow desktop may answer later.
    explicit DesktopSettings(const QStringList &groups, QObject *parent = nullptr);

Q_SIGNALS:
    // Once for each that the desktop has. Later changes are a signal of the portal.
    void told(const QString &group, const QString &key, const QVariant &value);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void ask(int milliseconds);
    void take(QDBusPendingCallWatcher *answer);

    const QStringList m_groups;
    QPointer<QDBusPendingCallWatcher> m_answer; // on its way
};
