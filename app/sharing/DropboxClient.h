#pragma once

#include "ServiceClient.h"

#include <QHash>

// Albums are the folders in the account's albums folder, and their ids are their paths. The credentials are
// a refresh token; the short-lived tokens that it buys are never stored.
class DropboxClient : public ServiceClient {
public:
    using ServiceClient::ServiceClient;

    PendingSignIn beginSignIn() override;
    QVariantMap fetchAlbums() override;
    void openAlbum(const AlbumChoice &album) override;
    void upload(const UploadedFile &file) override;

private:
    QVariantMap redeem(const PendingSignIn &pending, const QString &code) override;
    HttpClient::Answer askForToken(HttpFields grant);
    void renewToken();
    HttpClient::Answer send(const HttpClient::Request &request);
    HttpClient::Answer call(const QString &function, const QJsonObject &arguments);
    static QJsonObject resultOf(const HttpClient::Answer &answer);
    QString albumsFolder() const; // empty for the root
    // One that isn't there has no entries.
    void readFolder(const QString &path, const std::function<void(const QJsonValue &entry)> &read);

    QString m_accessToken;
    QString m_album;
    QHash<QString, QStringList> m_stored; // names in the album, by the hash of their content
};
