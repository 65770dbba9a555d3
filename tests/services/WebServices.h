#pragma once

#include "support.h"

#include <QJsonObject>
#include <QProcess>
#include <QVariantMap>

// The three web services, as services.py plays them.
class WebServices {
public:
    WebServices();
    ~WebServices();

    QVariantMap settings() const; // that lead the program here
    QJsonObject state() const;
    QStringList album(const QString &title) const; // the names of its photos
    std::filesystem::path operator/(const std::string &photo) const { return m_folder / photo; }

    // As a user who allows everything. The result is the callback's address, or the code.
    static std::string visit(const std::string &page);

private:
    TempFolder m_folder;
    QProcess m_server;
    QString m_address;
};

// An open keyring on the session bus, whose files are in the user's data folder.
class Keyring {
public:
    Keyring();
    ~Keyring();

    static std::string secretsFor(const std::string &host); // all that is known of them, with the secrets

private:
    QProcess m_daemon;
};

// So that no test meets the mail program of the machine that it runs on.
void setDefaultMailProgram(const std::string &program);
