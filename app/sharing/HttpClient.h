#pragma once

#include "OutgoingBody.h"

#include <chrono>
#include <functional>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <utility>

#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkRequest>

// Names and values, as in a query or a form.
using HttpFields = QList<std::pair<QString, QString>>;
QByteArray formEncoded(const HttpFields &fields);
QString formValue(const QByteArray &form, const QString &name);

// No further request has a chance: the service is silent, takes no more, or doesn't know the user any longer.
struct ServiceLost : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A reason for a failure. What has gone out whole may have arrived, and come twice when it is sent again.
std::string withDoubt(const QString &reason, bool hasGone);

// Makes one request after the other and waits for each. It lives and ends on one worker. Redirects are not
// followed: they would take the user's credentials along.
class HttpClient {
public:
    struct Request {
        QString address; // without a query
        HttpFields query = {};
        HttpFields headers = {};
        std::function<QString()> authorization = {}; // each attempt needs one of its own
        std::optional<HttpBody> body = {}; // with one it is a POST
        std::function<void(double)> progress = {}; // of what is sent, from 0 to 1
        bool outlastsStop = false; // by a few seconds: it completes what was begun

        QUrl url() const;
    };
    struct Answer {
        int status;
        QByteArray body;
        std::chrono::seconds wait{}; // that the service asks for before the request comes again
        bool hasBody = false; // the request had one, which has gone out

        bool isSuccess() const { return status / 100 == 2; }
        QJsonObject json() const; // empty when it is none
    };

    explicit HttpClient(std::stop_token stop);

    // Whoever sets this lets the service decide when a request is answered, for an hour, and is told of it.
    std::function<void(std::chrono::seconds)> waits;

    // Throws std::runtime_error when no answer comes, and after a stop.
    Answer send(const Request &request);
    // Throws ServiceLost when the server has left too much unanswered to be asked again.
    void checkPatience() const;
    Answer post(Request request, const QByteArray &type, const QByteArray &body);
    Answer postForm(const Request &request, const HttpFields &form);

private:
    Answer attempt(const Request &request, OutgoingBody &body);
    QNetworkReply *start(const Request &request, OutgoingBody &body);

    const std::stop_token m_stop;
    QNetworkAccessManager m_network;
    int m_unanswered = 0; // requests in a row
    std::chrono::steady_clock::time_point m_lastAnswer;
};
