#pragma once

#include "OAuth1Client.h"

// An album's id is its path in the service's interface.
class SmugMugClient : public OAuth1Client {
public:
    using OAuth1Client::OAuth1Client;

    PendingSignIn beginSignIn() override;
    QVariantMap fetchAlbums() override;
    void openAlbum(const AlbumChoice &album) override;
    void upload(const UploadedFile &file) override;

private:
    QVariantMap redeem(const PendingSignIn &pending, const QString &code) override;
    // With a form it is a POST.
    QJsonValue call(const QString &path, const HttpFields &query, const HttpFields &form = {});

    QString m_album;
};
