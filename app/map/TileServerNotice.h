#pragma once

#include <QWidget>

class QLabel;

// Asks whether a server may be asked for tiles, and keeps the answer.
class TileServerNotice : public QWidget {
    Q_OBJECT
public:
    explicit TileServerNotice(QWidget *parent);

    void setServer(const QString &server); // hidden without one

private:
    QLabel *const m_question;
    QString m_server;
};
