#include "Updater.h"

#include "shellOptions.h"
#include "text.h"
#include "updateFeed.h"
#include "webAnswer.h"

#include <algorithm>
#include <stdexcept>

#include <QDesktopServices>
#include <QMessageBox>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPushButton>
#include <QUrlQuery>

using namespace std::chrono_literals;

namespace {

constexpr qint64 largestFeed = 4 << 20;
constexpr auto quietStart = 20s; // the first pictures go first

} // namespace

Updater::Updater(const QUrl &feed)
    : m_feed(feed)
{
    if (!feed.isEmpty() && !hasFeed())
        qWarning("Failed to start updater with error: the feed's address is not HTTPS");
    m_next.setSingleShot(true);
    connect(&m_next, &QTimer::timeout, this, &Updater::checkInBackground);
    connect(&m_prefs.automaticallyChecks, &SettingBase::changed, this, [this] { schedule(quietStart); });
    connect(
        &m_prefs.selectedUpdateFrequencyTag, &SettingBase::changed, this, [this] { schedule(quietStart); });
    schedule(quietStart);
}

Updater::~Updater()
{
    if (m_reply)
        m_reply->disconnect(this);
    delete m_notice;
}

void Updater::schedule(std::chrono::milliseconds earliest)
{
    if (!hasFeed() || !m_prefs.automaticallyChecks())
        return m_next.stop();
    const std::chrono::milliseconds interval = m_prefs.currentUpdateInterval();
    const QDateTime last = lastUpdateCheckDate();
    const auto age =
        last.isValid() ? std::chrono::milliseconds(last.msecsTo(QDateTime::currentDateTime())) : interval;
    m_next.start(std::clamp(interval - age, earliest, interval));
}

void Updater::checkForUpdates()
{
    m_isUserWaiting = true;
    ask();
}

void Updater::checkInBackground()
{
    if (m_prefs.automaticallyChecks())
        ask();
}

void Updater::ask()
{
    if (!hasFeed() || isChecking())
        return;
    QUrlQuery query(m_feed);
    query.addQueryItem("bd", shellOptions::buildDate);
    query.addQueryItem("v", VOSK_VERSION);
    query.addQueryItem("beta", m_prefs.checkForPrereleases() ? "1" : "0");
    QUrl address = m_feed;
    address.setQuery(query);

    if (!m_network)
        m_network = new QNetworkAccessManager(this);
    QNetworkRequest request(address);
    request.setTransferTimeout();
    QNetworkReply *reply = m_reply = m_network->get(request);
    connect(reply, &QNetworkReply::finished, this, [this, reply, feed = webAnswer(*reply, largestFeed)] {
        m_reply.clear();
        reply->deleteLater();
        readAnswer(*reply, *feed);
        m_isUserWaiting = false;
        schedule(m_prefs.currentUpdateInterval()); // a failure is tried again no sooner either
    });
}

void Updater::readAnswer(const QNetworkReply &reply, const QByteArray &feed)
try {
    if (reply.error() != QNetworkReply::NoError)
        throw std::runtime_error(reply.errorString().toStdString());
    const auto release = updateFeed::newerRelease(feed, VOSK_VERSION, m_prefs.checkForPrereleases());
    lastUpdateCheckDate.set(QDateTime::currentDateTimeUtc());
    if (release && (m_isUserWaiting || release->version != m_announced())) {
        m_announced.set(release->version);
        tell(text("Vosk %1 is available.", {release->version.left(40)}),
            text("You have version %1.", {VOSK_VERSION}), release->page);
    } else if (m_isUserWaiting) {
        tell(text("Vosk is up to date."), text("Version %1 is the newest.", {VOSK_VERSION}));
    }
} catch (const std::runtime_error &error) {
    if (m_isUserWaiting)
        tell(text("Vosk can't check for updates."), QString::fromUtf8(error.what()));
}

// It waits for nobody, and takes no keys from a user who is busy with pictures.
void Updater::tell(const QString &message, const QString &information, const QUrl &page)
{
    delete m_notice;
    m_notice = new QMessageBox(QMessageBox::NoIcon, text("Software Update"), message);
    m_notice->setInformativeText(information);
    m_notice->setAttribute(Qt::WA_DeleteOnClose);
    m_notice->setAttribute(Qt::WA_QuitOnClose, false);
    m_notice->setAttribute(Qt::WA_ShowWithoutActivating, !m_isUserWaiting);
    m_notice->setModal(false);
    if (!page.isEmpty()) {
        connect(m_notice->addButton(text("Open Its Page"), QMessageBox::AcceptRole), &QPushButton::clicked,
            this, [page] { QDesktopServices::openUrl(page); });
    }
    m_notice->addButton(text(page.isEmpty() ? "OK" : "Not Now"), QMessageBox::RejectRole);
    m_notice->show();
}
