#include "Updater.h"
#include "support.h"
#include "updateFeed.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDesktopServices>
#include <QMessageBox>
#include <QSslKey>
#include <QSslServer>

using testing::ContainsRegex;

namespace {

const QByteArray releases = R"(<rss xmlns:u="urn:updates"><channel><link>https://example.org</link>
    <item><u:version>91.9</u:version><link>file:///bin/sh</link></item>
    <item><link>https://example.org/new</link><enclosure u:version="7" u:shortVersionString="91.10"/></item>
    <item><u:version>92.0b10</u:version><u:channel>beta</u:channel><link>http://example.org</link></item>
    <item><u:version>99</u:version><u:channel>nightly</u:channel></item></channel></rss>)";

// A server with a certificate of its own, and the user's web browser.
class UpdaterTest : public QObject, public testing::Test {
    Q_OBJECT

public Q_SLOTS:
    void browse(const QUrl &page) { opened = page; }

protected:
    UpdaterTest()
    {
        output("cd " + quoted(folder.path())
            + " && openssl req -x509 -newkey rsa:2048 -nodes -keyout key -out certificate -subj /CN=test"
              " -addext subjectAltName=IP:127.0.0.1 2>&1");
        QSslConfiguration own = QSslConfiguration::defaultConfiguration();
        own.setLocalCertificate(certificate());
        own.setPrivateKey(QSslKey(QByteArray::fromStdString(readFile(folder / "key")), QSsl::Rsa));
        server.setSslConfiguration(own);
        server.listen(QHostAddress::LocalHost);
        connect(&server, &QSslServer::pendingConnectionAvailable, this, [this] {
            QTcpSocket *peer = server.nextPendingConnection();
            connect(peer, &QTcpSocket::readyRead, this, [this, peer] {
                request = peer->readAll().toStdString();
                peer->write("HTTP/1.0 200 OK\r\nContent-Length: " + QByteArray::number(releases.size())
                    + "\r\n\r\n" + releases);
                peer->disconnectFromHost();
            });
        });
        QDesktopServices::setUrlHandler("https", this, "browse");
    }
    ~UpdaterTest() override { QDesktopServices::unsetUrlHandler("https"); }

    QSslCertificate certificate() const
    {
        return QSslCertificate(QByteArray::fromStdString(readFile(folder / "certificate")));
    }
    QUrl feed(const QString &scheme = "https") const
    {
        return QString("%1://127.0.0.1:%2/feed").arg(scheme).arg(server.serverPort());
    }
    static QMessageBox *noticeOf(const Updater &updater)
    {
        EXPECT_TRUE(waitFor([&] { return !updater.isChecking(); }));
        for (QWidget *window : QApplication::topLevelWidgets()) {
            if (auto *notice = qobject_cast<QMessageBox *>(window); notice && notice->isVisible())
                return notice;
        }
        return nullptr;
    }

    TempFolder folder;
    Settings settings{""};
    SoftwareUpdatePrefs prefs;
    QSslServer server;
    std::string request;
    QUrl opened;
};

} // namespace

TEST(updateFeed, OffersTheNewestOfTheUsersChannels)
{
    const struct {
        const char *running;
        bool wantsPrereleases;
        const char *offered;
    } cases[] = {
        {"91.9", false, "91.10 https://example.org/new"},
        {"91.10.0", false, ""},
        {"91.10b1", false, "91.10 https://example.org/new"},
        {"92.0b9", true, "92.0b10 "},
        {"92", true, ""},
    };
    for (const auto &c : cases) {
        const auto release = updateFeed::newerRelease(releases, c.running, c.wantsPrereleases);
        EXPECT_EQ(
            release ? (release->version + ' ' + release->page.toString()).toStdString() : "", c.offered);
    }
    for (const QByteArray &broken : {QByteArray(), QByteArray("<html>Sign in</html>"), releases.chopped(20)})
        EXPECT_THROW(updateFeed::newerRelease(broken, "1.0", false), std::runtime_error);
}

TEST_F(UpdaterTest, TellsOfANewerVersionOnceAndOpensItsPage)
{
    QSslConfiguration trusting = QSslConfiguration::defaultConfiguration();
    trusting.addCaCertificate(certificate());
    QSslConfiguration::setDefaultConfiguration(trusting);
    Updater updater(feed());
    updater.checkInBackground();
    QMessageBox *notice = noticeOf(updater);
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->text(), "Vosk 91.10 is available.");
    EXPECT_THAT(
        request, ContainsRegex("^GET /feed\\?bd=[0-9]{4}-[0-9]{2}-[0-9]{2}&v=" VOSK_VERSION "&beta=0 "));
    EXPECT_TRUE(updater.lastUpdateCheckDate().isValid());
    for (QAbstractButton *button : notice->buttons()) {
        if (button->text().remove('&') == "Open Its Page")
            button->click();
    }
    EXPECT_EQ(opened, QUrl("https://example.org/new"));

    updater.checkInBackground();
    EXPECT_FALSE(noticeOf(updater));
    updater.checkForUpdates();
    EXPECT_TRUE(noticeOf(updater));
}

TEST_F(UpdaterTest, AsksOnlyATrustedServerAndOnlyWhenItMay)
{
    Updater plain(feed("http"));
    plain.checkForUpdates();
    EXPECT_FALSE(plain.isChecking());

    Updater updater(feed());
    prefs.automaticallyChecks.set(false);
    updater.checkInBackground();
    EXPECT_FALSE(updater.isChecking());

    updater.checkForUpdates();
    const QMessageBox *notice = noticeOf(updater);
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->text(), "Vosk can't check for updates.");
    EXPECT_EQ(request, "");
    EXPECT_FALSE(updater.lastUpdateCheckDate().isValid());
}

#include "UpdaterTest.moc"
