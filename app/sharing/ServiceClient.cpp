#include "ServiceClient.h"

#include "text.h"

#include <algorithm>

bool PendingSignIn::isAnsweredBy(const QUrl &address) const
{
    return !callback.isEmpty() && address.scheme() == QUrl(callback).scheme()
        && formValue(address.query(QUrl::FullyEncoded).toLatin1(), proofName) == proof;
}

QString PendingSignIn::codeIn(const QUrl &address) const
{
    return formValue(address.query(QUrl::FullyEncoded).toLatin1(), codeName);
}

NotSignedIn::NotSignedIn(const QString &words)
    : ServiceLost((words.isEmpty() ? text("The account isn't signed in")
                                   : text("The account isn't signed in (%1)", {words}))
                      .toStdString())
{
}

ServiceClient::ServiceClient(
    const ServiceAccess &access, const WebAccountObject &account, const std::stop_token &stop)
    : m_access(access)
    , m_account(account)
    , m_http(stop)
    , m_stop(stop)
{
}

QVariantMap ServiceClient::finishSignIn(const PendingSignIn &pending, const QString &code)
{
    QVariantMap info = redeem(pending, code);
    m_account.setCredentials(m_credentials, m_stop);
    // It may be somebody else than before.
    info["albums"] = QVariantList();
    return info;
}

void ServiceClient::loadCredentials()
{
    m_credentials = m_account.credentials(m_stop);
    if (m_credentials.token.isEmpty())
        throw NotSignedIn();
}

void ServiceClient::refused(const HttpClient::Answer &answer, const QString &words)
{
    constexpr int longest = 300;
    const QString reason = words.simplified().left(longest);
    if (answer.status == 401)
        throw NotSignedIn(reason);
    if (answer.status == 429)
        throw ServiceLost(text("The service takes no more for now").toStdString());
    // Something on the way may have answered in the service's place.
    if (reason.isEmpty() && (answer.isSuccess() || answer.status >= 500))
        throw std::runtime_error(withDoubt(text("The service's answer can't be understood"), answer.hasBody));
    if (reason.isEmpty())
        throw std::runtime_error(
            text("The service has refused (status %1)", {QString::number(answer.status)}).toStdString());
    throw std::runtime_error(reason.toStdString());
}

QString ServiceClient::required(const QString &value)
{
    if (value.isEmpty())
        throw std::runtime_error(text("The service's answer can't be understood").toStdString());
    return value;
}

void ServiceClient::readPages(const std::function<bool()> &readPage)
{
    constexpr int mostPages = 100; // of a hundred entries or more
    for (int page = 1; readPage(); ++page) {
        if (page == mostPages)
            throw std::runtime_error(text("The service's list has no end").toStdString());
    }
}

QVariant ServiceClient::collectAlbums(const std::function<bool(QList<Album> &albums)> &addPage)
{
    QList<Album> albums;
    readPages([&] { return addPage(albums); });
    std::ranges::stable_sort(albums,
        [](const Album &a, const Album &b) { return a.title.compare(b.title, Qt::CaseInsensitive) < 0; });
    return WebAccountObject::stored(albums);
}
