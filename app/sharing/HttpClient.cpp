#include "HttpClient.h"

#include "Setting.h"
#include "text.h"
#include "webAnswer.h"

#include <algorithm>
#include <condition_variable>
#include <memory>
#include <mutex>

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
constexpr int mostBreaks = 2; // of the connection, for one request
constexpr auto longestWait = 1h;
constexpr auto longestIdle = 2s;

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

std::chrono::seconds waitAskedBy(const QNetworkReply &reply, int status)
{
    constexpr int tooManyRequests = 429;
    constexpr int unavailable = 503;
    const bool asks = status == tooManyRequests || status == unavailable;
    return std::chrono::seconds(asks ? reply.rawHeader("Retry-After").toInt() : 0);
}

struct BrokenConnection : std::runtime_error {
    using std::runtime_error::runtime_error;
};

void pause(std::chrono::seconds time, const std::stop_token &stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
}

} // namespace

std::string withDoubt(const QString &reason, bool hasGone)
{
    return (hasGone ? text("%1. What was sent may have arrived.", {reason}) : reason).toStdString();
}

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

QNetworkReply *HttpClient::start(const Request &request, OutgoingBody &body)
{
    // A server closes what is idle, perhaps just as the next request goes out, which isn't sent again.
    if (request.body && std::chrono::steady_clock::now() - m_lastAnswer > longestIdle)
        m_network.clearConnectionCache();
    QNetworkRequest head(request.url());
    head.setHeader(QNetworkRequest::UserAgentHeader, "Vosk/" VOSK_VERSION);
    // One request at a time gains nothing by it, and this way the services get what the tests' server gets.
    head.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    for (const auto &[name, value] : request.headers)
        head.setRawHeader(name.toLatin1(), headerValue(value));
    if (request.authorization)
        head.setRawHeader("Authorization", headerValue(request.authorization()));
    return request.body ? m_network.post(head, &body) : m_network.get(head);
}

void HttpClient::checkPatience() const
{
    if (m_unanswered >= mostUnanswered)
        throw ServiceLost(text("Request timeout").toStdString());
}

HttpClient::Answer HttpClient::send(const Request &request)
{
    int breaks = 0;
    for (std::chrono::seconds waited{};;) {
        OutgoingBody body(request.body.value_or(HttpBody()));
        try {
            const Answer answer = attempt(request, body);
            // One that asks for a second forever isn't obeyed forever.
            waited = std::max(answer.wait, 2 * waited);
            if (answer.wait <= 0s || !waits || waited > longestWait || m_stop.stop_requested())
                return answer;
            waits(waited);
            pause(waited, m_stop);
        } catch (const BrokenConnection &) {
            const bool cannotHaveArrived = body.hasBegun() && !body.hasGone();
            if (!cannotHaveArrived || ++breaks > mostBreaks)
                throw;
        }
    }
}

HttpClient::Answer HttpClient::attempt(const Request &request, OutgoingBody &body)
{
    checkPatience();
    if (m_stop.stop_requested() && !request.outlastsStop)
        throw std::runtime_error("Stopped");
    QEventLoop loop;
    QTimer silence;
    const std::unique_ptr<QNetworkReply> reply(start(request, body));
    const auto answer = webAnswer(*reply, largestAnswer);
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
        throw std::runtime_error(withDoubt(text("Request timeout"), body.hasGone()));
    }
    m_unanswered = 0;
    m_lastAnswer = std::chrono::steady_clock::now();
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status == 0 || (status < 300 && reply->error() != QNetworkReply::NoError)) {
        const QString reason = body.hasBegun()
            ? text("The connection broke")
            : text("Network connection error (%1)", {reply->errorString()});
        throw BrokenConnection(withDoubt(reason, body.hasGone()));
    }
    return {status, *answer, waitAskedBy(*reply, status), body.hasGone()};
}

HttpClient::Answer HttpClient::post(Request request, const QByteArray &type, const QByteArray &body)
{
    request.body = HttpBody{body};
    request.headers.append({"Content-Type", type});
    return send(request);
}

HttpClient::Answer HttpClient::postForm(const Request &request, const HttpFields &form)
{
    return post(request, "application/x-www-form-urlencoded", formEncoded(form));
}
