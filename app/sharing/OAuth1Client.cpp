#include "OAuth1Client.h"

#include <algorithm>
#include <vector>

#include <QDateTime>
#include <QMessageAuthenticationCode>
#include <QUuid>

namespace {

// Of the address as it is sent, which need not be as it was written.
QByteArray signatureBase(const QByteArray &method, QUrl url, const HttpFields &fields)
{
    std::vector<std::pair<QByteArray, QByteArray>> sorted;
    for (const auto &[name, value] : fields)
        sorted.emplace_back(QUrl::toPercentEncoding(name), QUrl::toPercentEncoding(value));
    std::ranges::sort(sorted);
    QByteArrayList pairs;
    for (const auto &[name, value] : sorted)
        pairs.append(name + '=' + value);
    if (url.port() == (url.scheme() == "https" ? 443 : 80))
        url.setPort(-1);
    const QByteArray address = url.toEncoded(QUrl::RemoveQuery | QUrl::RemoveFragment);
    return method + '&' + address.toPercentEncoding() + '&' + pairs.join('&').toPercentEncoding();
}

} // namespace

HttpClient::Request OAuth1Client::sign(
    HttpClient::Request request, const HttpFields &fields, const HttpFields &oauth) const
{
    const QByteArray method = request.body || !fields.isEmpty() ? "POST" : "GET";
    request.authorization = [=, this, url = request.url(), signedFields = request.query + fields] {
        return authorization(method, url, signedFields, oauth);
    };
    return request;
}

QString OAuth1Client::authorization(
    const QByteArray &method, const QUrl &url, const HttpFields &fields, HttpFields oauth) const
{
    oauth += HttpFields{{"oauth_consumer_key", m_access.key},
        {"oauth_nonce", QUuid::createUuid().toString(QUuid::Id128)}, {"oauth_signature_method", "HMAC-SHA1"},
        {"oauth_timestamp", QString::number(QDateTime::currentSecsSinceEpoch())}, {"oauth_version", "1.0"}};
    if (!m_credentials.token.isEmpty())
        oauth.append({"oauth_token", m_credentials.token});

    const QByteArray base = signatureBase(method, url, fields + oauth);
    const QByteArray key =
        QUrl::toPercentEncoding(m_access.secret) + '&' + QUrl::toPercentEncoding(m_credentials.secret);
    oauth.append({"oauth_signature",
        QMessageAuthenticationCode::hash(base, key, QCryptographicHash::Sha1).toBase64()});

    QStringList entries;
    for (const auto &[name, value] : oauth)
        entries.append(name + "=\"" + QUrl::toPercentEncoding(value) + '"');
    return "OAuth " + entries.join(", ");
}

QByteArray OAuth1Client::exchangeTokens(const QString &address, const HttpFields &oauth)
{
    const HttpClient::Answer answer = m_http.send(sign({address}, {}, oauth));
    if (!answer.isSuccess())
        refused(answer, formValue(answer.body, "oauth_problem"));
    m_credentials = {required(formValue(answer.body, "oauth_token")),
        required(formValue(answer.body, "oauth_token_secret"))};
    return answer.body;
}

PendingSignIn OAuth1Client::requestToken(
    const QString &address, const QString &page, const HttpFields &rights)
{
    exchangeTokens(address, {{"oauth_callback", m_access.callback.isEmpty() ? "oob" : m_access.callback}});
    const HttpClient::Request authorize{page, HttpFields{{"oauth_token", m_credentials.token}} + rights};
    return {authorize.url(), m_access.callback, "oauth_token", m_credentials.token, "oauth_verifier",
        m_credentials.secret};
}

QByteArray OAuth1Client::accessToken(
    const QString &address, const PendingSignIn &pending, const QString &code)
{
    m_credentials = {pending.proof, pending.secret};
    return exchangeTokens(address, {{"oauth_verifier", code}});
}
