#include "webAnswer.h"

#include <QNetworkReply>

std::shared_ptr<const QByteArray> webAnswer(QNetworkReply &reply, qint64 largest)
{
    // Without a bound Qt tells of no byte while a fast server goes on; with one, it must be read to go on.
    reply.setReadBufferSize(largest);
    const auto bytes = std::make_shared<QByteArray>();
    const auto read = [&reply, bytes, largest] {
        if (bytes->append(reply.readAll()).size() > largest)
            reply.abort();
    };
    QObject::connect(&reply, &QNetworkReply::readyRead, &reply, read);
    QObject::connect(&reply, &QNetworkReply::finished, &reply, read);
    return bytes;
}
