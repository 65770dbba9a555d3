#pragma once

#include "SoftwareUpdatePrefs.h"

#include <QDateTime>
#include <QPointer>
#include <QTimer>
#include <QUrl>

class QMessageBox;
class QNetworkAccessManager;
class QNetworkReply;

// Asks a feed whether there is a newer version, tells the user, and opens its page if they like. Nothing is
// ever downloaded or run.
class Updater : public QObject {
public:
    // Without an HTTPS address nothing is ever asked.
    explicit Updater(const QUrl &feed);
    ~Updater() override;

    bool hasFeed() const { return m_feed.scheme() == "https"; }
    bool isChecking() const { return !m_reply.isNull(); }

    // The user's own wish, which always gets an answer.
    void checkForUpdates();
    // Only if the settings allow it, and silent unless there is a version that the user wasn't told of.
    void checkInBackground();

    Setting<QDateTime> lastUpdateCheckDate{"LastUpdateCheckDate"};

private:
    void schedule(std::chrono::milliseconds earliest);
    void ask();
    void readAnswer(const QNetworkReply &reply, const QByteArray &feed);
    void tell(const QString &message, const QString &information, const QUrl &page = {});

    const QUrl m_feed;
    const SoftwareUpdatePrefs &m_prefs = SoftwareUpdatePrefs::sharedPrefs();
    Setting<QString> m_announced{"LastAnnouncedUpdate"};
    QTimer m_next;
    QNetworkAccessManager *m_network = nullptr;
    QPointer<QNetworkReply> m_reply;
    QPointer<QMessageBox> m_notice;
    bool m_isUserWaiting = false;
};
