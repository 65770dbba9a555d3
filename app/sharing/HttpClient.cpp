#include "HttpClient.h"

#include "Setting.h"
#include "text.h"
#include "webAnswer.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <stdexcept>

#include <QBuffer>
#include <QEventLoop>
#include <QJsonDocument>
#include <QNetworkReply>
#include <QTimer>
#include <QUrlQuery>

using namespace std::chrono_literals;

namespace {

constexpr auto graceAfterStop = 5s;
constexpr qint64 largestAnswer = 16 << 20; // an account has thousands of albums at most
constexpr int mostUnanswered = 2; // each costs a minute

// For how long a server may say and take nothing.
std::chrono::seconds silenceAllowed()
{
    const int seconds = Settings::shared().value("WebTimeout").toInt();
    return seconds > 0 ? std::chrono::seconds(std::min(seconds, 3600)) : 60s;
}

// A line break in a caption would begin another header.
QByteArray headerValue(QString value)
{
    std::ranges::replace_if(
        value, [](QChar c) { return c.category() == QChar::Other_Control; }, QChar(' '));
    return value.trimmed().toUtf8();
}

} // namespace

QByteArray formEncoded(const HttpFields &fields)
{
    QByteArrayList pairs;
    for (const auto &[name, value] : fields)
        pairs.append(QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value));
    return pairs.join('&');
}

QString formValue(const QByteArray &form, const QString &name)
{
    return QUrlQuery(QString::fromUtf8(form).trimmed().replace('+', "%20"))
        .queryItemValue(name, QUrl::FullyDecoded);
}

QUrl HttpClient::Request::url() const
{
    return QUrl(query.isEmpty() ? address : address + '?' + formEncoded(query));
}

QJsonObject HttpClient::Answer::json() const
{
    return QJsonDocument::fromJson(body).object();
}

HttpClient::HttpClient(std::stop_token stop)
    : m_stop(std::move(stop))
{
    m_network.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
}

QNetworkReply *HttpClient::start(const Request &request)
{
    QNetworkRequest head(request.url());
    head.setHeader(QNetworkRequest::UserAgentHeader, "Vosk/" VOSK_VERSION);
    // One request at a time gains nothing by it, and this way the services get what the tests' server gets.
    head.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    for (const auto &[name, value] : request.headers)
        head.setRawHeader(name.toLatin1(), headerValue(value));
    if (request.parts)
        return m_network.post(head, request.parts);
    return request.body ? m_network.post(head, request.body) : m_network.get(head);
}

void HttpClient::checkPatience() const
{
    if (m_unanswered >= mostUnanswered)
        throw std::runtime_error(text("Request timeout").toStdString());
}

HttpClient::Answer HttpClient::send(const Request &request)
{
    checkPatience();
    if (m_stop.stop_requested() && !request.outlastsStop)
        throw std::runtime_error("Stopped");
    QEventLoop loop;
    QTimer silence;
    const std::unique_ptr<QNetworkReply> reply(start(request));
    const auto body = webAnswer(*reply, largestAnswer);
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QObject::connect(&silence, &QTimer::timeout, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::downloadProgress, &silence, qOverload<>(&QTimer::start));
    QObject::connect(reply.get(), &QNetworkReply::uploadProgress, &silence, [&](qint64 sent, qint64 total) {
        silence.start();
        if (request.progress && total > 0)
            request.progress(double(sent) / double(total));
    });
    const std::stop_callback stopped(m_stop, [&] {
        const auto leave = [&] {
            QTimer::singleShot(request.outlastsStop ? graceAfterStop : 0s, &loop, &QEventLoop::quit);
        };
        QMetaObject::invokeMethod(&loop, leave, Qt::QueuedConnection);
    });
    silence.start(silenceAllowed());
    loop.exec();

    if (!reply->isFinished()) {
        reply->abort();
        ++m_unanswered;
        throw std::runtime_error(text("Request timeout").toStdString());
    }
    m_unanswered = 0;
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status == 0 || (status < 300 && reply->error() != QNetworkReply::NoError))
        throw std::runtime_error(text("Network connection error (%1)", {reply->errorString()}).toStdString());
    return {status, *body};
}

HttpClient::Answer HttpClient::post(Request request, const QByteArray &type, QByteArray body)
{
    QBuffer buffer(&body);
    buffer.open(QIODevice::ReadOnly);
    request.body = &buffer;
    request.headers.append({"Content-Type", type});
    return send(request);
}

HttpClient::Answer HttpClient::postForm(const Request &request, const HttpFields &form)
{
    return post(request, "application/x-www-form-urlencoded", formEncoded(form));
}
