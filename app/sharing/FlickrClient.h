#pragma once

#include "OAuth1Client.h"

#include <optional>

// Each photo joins its album as soon as it has arrived, so the album is right whenever the upload ends.
class FlickrClient : public OAuth1Client {
public:
    using OAuth1Client::OAuth1Client;

    PendingSignIn beginSignIn() override;
    QVariantMap fetchAlbums() override;
    void openAlbum(const AlbumChoice &album) override { m_album = album; }
    void upload(const UploadedFile &file) override;
    void completeAlbum() override;

private:
    QVariantMap redeem(const PendingSignIn &pending, const QString &code) override;
    QJsonObject call(const QString &method, HttpFields arguments, bool outlastsStop = false);
    QString sendPhoto(const UploadedFile &file);
    void addToAlbum(const QString &photo, bool isCover);

    AlbumChoice m_album;
    QStringList m_photos;
    QString m_cover;
    std::optional<ServiceLost> m_lost; // after which no photo would find its album
};
