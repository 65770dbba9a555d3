#pragma once

#include <functional>
#include <stop_token>
#include <utility>

#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkRequest>

class QHttpMultiPart;

// Names and values, as in a query or a form.
using HttpFields = QList<std::pair<QString, QString>>;
QByteArray formEncoded(const HttpFields &fields);
QString formValue(const QByteArray &form, const QString &name);

// Makes one request after the other and waits for each. It lives and ends on one worker. Redirects are not
// followed: they would take the user's credentials along.
class HttpClient {
public:
    struct Request {
        QString address; // without a query
        HttpFields query = {};
        HttpFields headers = {};
        QIODevice *body = nullptr; // with either of these it is a POST
        QHttpMultiPart *parts = nullptr;
        std::function<void(double)> progress = {}; // of what is sent, from 0 to 1
        bool outlastsStop = false; // by a few seconds: it completes what was begun

        QUrl url() const;
    };
    struct Answer {
        int status;
        QByteArray body;

        bool isSuccess() const { return status / 100 == 2; }
        QJsonObject json() const; // empty when it is none
    };

    explicit HttpClient(std::stop_token stop);

    // Throws std::runtime_error when no answer comes, and after a stop.
    Answer send(const Request &request);
    // Also throws that when the server has left too much unanswered to be asked again.
    void checkPatience() const;
    Answer post(Request request, const QByteArray &type, QByteArray body);
    Answer postForm(const Request &request, const HttpFields &form);

private:
    QNetworkReply *start(const Request &request);

    const std::stop_token m_stop;
    QNetworkAccessManager m_network;
    int m_unanswered = 0; // requests in a row
};
