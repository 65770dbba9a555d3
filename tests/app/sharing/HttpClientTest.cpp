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
