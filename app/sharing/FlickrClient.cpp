#include "FlickrClient.h"

#include "failureReason.h"
#include "text.h"

#include <QJsonArray>
#include <QRegularExpression>
#include <QUuid>
#include <QXmlStreamReader>

namespace {

constexpr int invalidToken = 98;

// Spaces part the tags, and nothing lets a quotation mark be part of one.
QString flickrTags(const QStringList &tags)
{
    QStringList words;
    for (const QString &tag : tags) {
        const QString word = QString(tag).remove('"').simplified();
        words.append(word.contains(' ') ? '"' + word + '"' : word);
    }
    return words.join(' ');
}

HttpFields flickrFields(const PictureDescription &picture)
{
    HttpFields fields{{"title", picture.title}, {"description", picture.caption},
        {"tags", flickrTags(picture.tags)},
        {"hidden", picture.options.value("hidden").toInt() == 1 ? "2" : "1"}};
    for (const char *key : {"safety_level", "content_type", "is_public", "is_friend", "is_family"})
        fields.append({key, picture.options.value(key).toString()});
    return fields;
}

// A form with a file at its end.
HttpBody formWithFile(const QByteArray &boundary, const HttpFields &fields, const UploadedFile &file)
{
    const auto beginPart = [&](const QString &name) {
        return "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + name.toUtf8() + '"';
    };
    QByteArray before;
    for (const auto &[name, value] : fields)
        before += beginPart(name) + "\r\n\r\n" + value.toUtf8() + "\r\n";
    const QString name = QString(file.name).replace(QRegularExpression(R"(["\\\p{Cc}])"), "_");
    before += beginPart("photo") + "; filename=\"" + name.toUtf8()
        + "\"\r\nContent-Type: " + file.type.toLatin1() + "\r\n\r\n";
    return {before, file.content, "\r\n--" + boundary + "--\r\n"};
}

} // namespace

PendingSignIn FlickrClient::beginSignIn()
{
    return requestToken(m_access.site + "/services/oauth/request_token",
        m_access.site + "/services/oauth/authorize", {{"perms", "write"}});
}

QVariantMap FlickrClient::redeem(const PendingSignIn &pending, const QString &code)
{
    const QByteArray answer = accessToken(m_access.site + "/services/oauth/access_token", pending, code);
    return {{"username", formValue(answer, "username")}, {"fullName", formValue(answer, "fullname")}};
}

QJsonObject FlickrClient::call(const QString &method, HttpFields arguments, bool outlastsStop)
{
    arguments += HttpFields{{"method", method}, {"format", "json"}, {"nojsoncallback", "1"}};
    const HttpClient::Answer answer = m_http.postForm(
        sign({.address = m_access.api + "/services/rest", .outlastsStop = outlastsStop}, arguments),
        arguments);
    const QJsonObject result = answer.json();
    if (result["code"] == invalidToken)
        throw NotSignedIn();
    if (result["stat"] != "ok")
        refused(answer, result["message"].toString());
    return result;
}

QVariantMap FlickrClient::fetchAlbums()
{
    int page = 0;
    QJsonValue list;
    const QVariant albums = collectAlbums([&](QList<Album> &albums) {
        list = call("flickr.photosets.getList", {{"page", QString::number(++page)}, {"per_page", "500"}})
                   .value("photosets");
        const QJsonArray sets = list["photoset"].toArray();
        for (const QJsonValue set : sets)
            albums.append({set["id"].toString(), set["title"]["_content"].toString()});
        return !sets.isEmpty() && page < list["pages"].toVariant().toInt(); // numbers come as texts at times
    });
    return {{"albums", albums},
        {"cancreate", list["cancreate"].isUndefined() || list["cancreate"].toVariant().toInt() > 0}};
}

void FlickrClient::upload(const UploadedFile &file)
{
    if (m_lost)
        throw *m_lost;
    const QString photo = sendPhoto(file);
    try {
        addToAlbum(photo, file.isCover);
    } catch (const std::runtime_error &error) {
        // The others would lie loose in the account, or in a second album of that name.
        if (m_album.isNew() || dynamic_cast<const ServiceLost *>(&error))
            m_lost.emplace(error.what());
        throw NotFiled(
            text("Uploaded, but the album wasn't changed (%1)", {failureReason(error)}).toStdString());
    }
}

QString FlickrClient::sendPhoto(const UploadedFile &file)
{
    const HttpFields fields = flickrFields(file.description);
    const QByteArray boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
    const HttpClient::Answer answer =
        m_http.send(sign({.address = m_access.upload + "/services/upload/",
                             .headers = {{"Content-Type", "multipart/form-data; boundary=" + boundary}},
                             .body = formWithFile(boundary, fields, file),
                             .progress = file.progress},
            fields));
    for (QXmlStreamReader xml(answer.body); !xml.atEnd();) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (xml.name() == u"photoid")
            return required(xml.readElementText());
        if (xml.name() != u"err")
            continue;
        if (xml.attributes().value("code").toInt() == invalidToken)
            throw NotSignedIn();
        refused(answer, xml.attributes().value("msg").toString());
    }
    refused(answer);
}

void FlickrClient::addToAlbum(const QString &photo, bool isCover)
{
    if (m_album.isNew()) {
        // No album is without a photo.
        const QJsonObject made = call("flickr.photosets.create",
            {{"title", m_album.title}, {"description", m_album.description}, {"primary_photo_id", photo}},
            true);
        m_album.id = required(made["photoset"]["id"].toString());
    } else if (!m_album.id.isEmpty()) {
        const HttpFields which{{"photoset_id", m_album.id}, {"photo_id", photo}};
        call("flickr.photosets.addPhoto", which, true);
        if (isCover)
            call("flickr.photosets.setPrimaryPhoto", which, true);
    }
    m_photos.append(photo);
    if (isCover || m_cover.isEmpty())
        m_cover = photo;
}

void FlickrClient::completeAlbum()
{
    if (m_album.replaces && !m_photos.isEmpty()) {
        call("flickr.photosets.editPhotos",
            {{"photoset_id", m_album.id}, {"primary_photo_id", m_cover}, {"photo_ids", m_photos.join(',')}},
            true);
    }
}
