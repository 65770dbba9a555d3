#pragma once

#include "ServiceClient.h"

// For services that sign in and sign their requests as RFC 5849 has it, with HMAC-SHA1.
class OAuth1Client : public ServiceClient {
public:
    using ServiceClient::ServiceClient;

protected:
    // The fields are those of the body that count for the signature.
    HttpClient::Request sign(
        HttpClient::Request request, const HttpFields &fields = {}, const HttpFields &oauth = {}) const;

    PendingSignIn requestToken(const QString &address, const QString &page, const HttpFields &rights);
    QByteArray accessToken(const QString &address, const PendingSignIn &pending, const QString &code);

private:
    QString authorization(
        const QByteArray &method, const QUrl &url, const HttpFields &fields, HttpFields oauth) const;
    QByteArray exchangeTokens(const QString &address, const HttpFields &oauth);
};
