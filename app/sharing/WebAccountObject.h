#pragma once

#include <stop_token>

#include <QList>
#include <QVariantMap>

struct Album {
    QString id = {}; // what its service knows it by; empty for one that is still to be made
    QString title = {};
};

// What lets the program act for the user at a service.
struct Credentials {
    QString token = {};
    QString secret = {};
};

// One account at a web service, or the one for e-mail. A value, so workers take a copy; WebAccountsPrefs has
// the true ones. Its credentials are in the keyring only.
struct WebAccountObject {
    QString name; // of the service
    QVariantMap info = {};

    // Tells it from all others, and names its items in the keyring.
    QString keychainAccountName() const { return info.value("keychainAccountName").toString(); }
    QString username() const;
    QString displayName() const;

    // As they were fetched last.
    QList<Album> albums() const;
    bool canCreateNewAlbums() const { return info.value("cancreate", true).toBool(); }
    static QVariant stored(const QList<Album> &albums);

    // These wait for the keyring and throw as SecretStore does. Empty credentials remove the items.
    Credentials credentials(const std::stop_token &stop) const;
    void setCredentials(const Credentials &credentials, const std::stop_token &stop) const;
};
