#pragma once

#include <memory>

#include <QByteArray>

class QNetworkReply;

// Collects what a server answers, until the reply has finished; connect to that later than this. An answer
// that grows larger is given up with an error.
std::shared_ptr<const QByteArray> webAnswer(QNetworkReply &reply, qint64 largest);
