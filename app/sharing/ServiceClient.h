#pragma once

#include "HttpClient.h"
#include "PictureDescription.h"
#include "WebAccountObject.h"

#include <functional>
#include <stdexcept>

// What the program is known by at a service, and where that is.
struct ServiceAccess {
    QString key;
    QString secret;
    QString site; // addresses, without a slash at the end
    QString api;
    QString upload;
    QString callback = {}; // where the browser goes after a sign-in; without it the user is shown a code
};

// A sign-in that waits for the user.
struct PendingSignIn {
    QUrl page; // for the browser
    QString callback;
    QString proofName; // a callback is this sign-in's only when it has this value under this name
    QString proof;
    QString codeName;
    QString secret; // goes to the service with the code

    // Whether the browser has come back for this sign-in. Any web page can open any address.
    bool isAnsweredBy(const QUrl &address) const;
    QString codeIn(const QUrl &address) const; // empty when the user has refused
};

// Where pictures go. With neither id nor title, into no album.
struct AlbumChoice : Album {
    QString description = {}; // of a new one
    bool replaces = false;

    bool isNew() const { return id.isEmpty() && !title.isEmpty(); }
};

struct UploadedFile {
    QString name;
    QString type; // MIME
    QIODevice *content;
    PictureDescription description;
    bool isCover;
    std::function<void(double)> progress;
};

// The service doesn't know the user, or no longer.
struct NotSignedIn : ServiceLost {
    explicit NotSignedIn(const QString &words = {}); // the service's own
};

// A picture has arrived, but isn't in its album.
struct NotFiled : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Talks to one service for one account. It lives and ends on one worker; its functions wait for the answer,
// and throw std::runtime_error with a reason for the user.
class ServiceClient {
public:
    ServiceClient(const ServiceAccess &access, const WebAccountObject &account, const std::stop_token &stop);
    virtual ~ServiceClient() = default;

    virtual PendingSignIn beginSignIn() = 0;
    // Puts the credentials into the keyring. The result is for the account's info.
    QVariantMap finishSignIn(const PendingSignIn &pending, const QString &code);
    // All that follows needs this first.
    void loadCredentials();

    virtual QVariantMap fetchAlbums() = 0; // for the account's info

    // An upload: the album, each file, and an end when all of them have arrived.
    virtual void openAlbum(const AlbumChoice &album) = 0;
    virtual void upload(const UploadedFile &file) = 0;
    virtual void completeAlbum() { }
    void checkPatience() const { m_http.checkPatience(); } // before a file is made that can't be sent
    // To wait as long as the service says where it would refuse otherwise.
    void setPatient(std::function<void(std::chrono::seconds)> waits) { m_http.waits = std::move(waits); }

protected:
    virtual QVariantMap redeem(const PendingSignIn &pending, const QString &code) = 0; // sets the credentials

    // The service's own words, if it had any.
    [[noreturn]] static void refused(const HttpClient::Answer &answer, const QString &words = {});
    // What an answer is of no use without.
    static QString required(const QString &value);
    // The function reads a page, and answers whether there are more.
    static void readPages(const std::function<bool()> &readPage);
    // By title. The function adds a page to the albums, and answers whether there are more.
    static QVariant collectAlbums(const std::function<bool(QList<Album> &albums)> &addPage);

    const ServiceAccess m_access;
    const WebAccountObject m_account;
    Credentials m_credentials;
    HttpClient m_http;
    const std::stop_token m_stop;
};
