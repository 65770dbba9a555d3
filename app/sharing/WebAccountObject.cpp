#include "WebAccountObject.h"

#include "SecretStore.h"
#include "WebService.h"
#include "text.h"

namespace {

SecretStore::Item keyringItem(const WebAccountObject &account, const QString &kind)
{
    return {QStringList{"org.vosk.vosk", account.name, account.keychainAccountName(), kind}.join('.'),
        WebService::named(account.name)->host};
}

} // namespace

QString WebAccountObject::username() const
{
    if (name == "EMail")
        return text("Default");
    const QString user = info.value("username", text("Unknown")).toString();
    const WebService *service = WebService::named(name);
    return service && service->has(WebService::NumbersUsers) ? info.value("fullName", user).toString() : user;
}

QString WebAccountObject::displayName() const
{
    return name + " - " + username();
}

QList<Album> WebAccountObject::albums() const
{
    QList<Album> albums;
    for (const QVariant &album : info.value("albums").toList())
        albums.append({album.toMap().value("id").toString(), album.toMap().value("title").toString()});
    return albums;
}

QVariant WebAccountObject::stored(const QList<Album> &albums)
{
    QVariantList list;
    for (const Album &album : albums)
        list.append(QVariantMap{{"id", album.id}, {"title", album.title}});
    return list;
}

Credentials WebAccountObject::credentials(const std::stop_token &stop) const
{
    return {SecretStore::lookUp(keyringItem(*this, "OAuthToken"), stop),
        SecretStore::lookUp(keyringItem(*this, "OAuthTokenSecret"), stop)};
}

void WebAccountObject::setCredentials(const Credentials &credentials, const std::stop_token &stop) const
{
    SecretStore::store(keyringItem(*this, "OAuthToken"), credentials.token.toUtf8(), stop);
    SecretStore::store(keyringItem(*this, "OAuthTokenSecret"), credentials.secret.toUtf8(), stop);
}
