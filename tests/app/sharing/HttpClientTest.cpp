#include "HttpClient.h"

#include "Settings.h"
#include "support.h"

#include <QTcpServer>
#include <QTcpSocket>

TEST(HttpClient, GivesUpAnAnswerThatGrowsWithoutEnd)
{
    const Settings settings{{}};
    constexpr qint64 enough = 200 << 20;
    qint64 sent = 0;
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
        QTcpSocket *socket = server.nextPendingConnection();
        socket->write("HTTP/1.1 200 OK\r\n\r\n");
        QObject::connect(socket, &QTcpSocket::bytesWritten, socket, [&sent, socket] {
            if (socket->bytesToWrite() > 0)
                return;
            if (sent < enough)
                sent += socket->write(QByteArray(1 << 20, 'x'));
            else
                socket->disconnectFromHost();
        });
    });
    const QString address = "http://localhost:" + QString::number(server.serverPort());
    EXPECT_ANY_THROW(HttpClient({}).send({.address = address}));
    EXPECT_LT(sent, enough);
}

// A connection that breaks in the middle is another matter: what was sent then can't have arrived.
TEST(HttpClient, SendsAgainOnlyWhatCannotHaveArrived)
{
    const Settings settings{{}};
    const QByteArray photo(8 << 20, 'x');
    struct Case {
        qint64 readBeforeBreak;
        int timesSent;
        bool isAnswered;
    };
    for (const auto &[readBeforeBreak, timesSent, isAnswered] :
        {Case{photo.size() / 2, 2, true}, Case{photo.size(), 1, false}}) {
        int connections = 0;
        int count =
            0; // of those that bring the photo. Qt opens one more before it learns that it can't resend
        QTcpServer server;
        ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
        QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
            QTcpSocket *socket = server.nextPendingConnection();
            const bool breaks = connections++ == 0;
            const auto read = [&, breaks, socket, size = qint64(0)]() mutable {
                constexpr qint64 longestHeader = 4096;
                const bool hadBegun = size > longestHeader;
                size += socket->readAll().size();
                count += !hadBegun && size > longestHeader;
                if (breaks && size >= readBeforeBreak)
                    socket->abort();
                else if (size >= photo.size())
                    socket->write("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
            };
            QObject::connect(socket, &QTcpSocket::readyRead, socket, read);
        });
        const QString address = "http://localhost:" + QString::number(server.serverPort());
        const auto send = [&] { return HttpClient({}).post({.address = address}, "image/jpeg", photo); };
        if (isAnswered)
            EXPECT_TRUE(send().isSuccess());
        else
            EXPECT_THROW(send(), std::runtime_error);
        EXPECT_EQ(count, timesSent);
    }
}
