#include "WebServices.h"

#include <cstdlib>
#include <stdexcept>

#include <QFile>
#include <QJsonDocument>

WebServices::WebServices()
{
    QFile script(":/services.py");
    script.open(QIODevice::ReadOnly);
    m_server.setWorkingDirectory(m_folder.path().c_str());
    m_server.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    m_server.start("/usr/bin/python3", {"-c", script.readAll()});
    if (!m_server.waitForReadyRead(60'000))
        throw std::runtime_error("no web services");
    m_address = "http://127.0.0.1:" + m_server.readLine().trimmed();
}

WebServices::~WebServices()
{
    m_server.kill();
    m_server.waitForFinished();
}

QVariantMap WebServices::settings() const
{
    QVariantMap values;
    for (const QString service : {"Flickr", "Dropbox", "SmugMug"}) {
        values[service + "Key"] = "key";
        values[service + "Secret"] = "s~cret&";
        for (const char *part : {"Site", "API", "Upload"})
            values[service + part] = m_address + '/' + service;
    }
    return values;
}

QJsonObject WebServices::state() const
{
    return QJsonDocument::fromJson(QByteArray::fromStdString(readFile(m_folder / "state.json"))).object();
}

QStringList WebServices::album(const QString &title) const
{
    return state().value("albums")[title]["photos"].toVariant().toStringList();
}

std::string WebServices::visit(const std::string &page)
{
    return output(
        "/usr/bin/python3 -c 'import sys, urllib.request as web; "
        "print(web.build_opener(web.ProxyHandler({})).open(sys.argv[1]).read().decode(), end=\"\")' "
        + quoted(page));
}

Keyring::Keyring()
{
    m_daemon.start("gnome-keyring-daemon", {"--foreground", "--unlock", "--components=secrets"});
    m_daemon.write("password");
    m_daemon.closeWriteChannel();
    m_daemon.waitForBytesWritten();
    output("gdbus wait --session --timeout 60 org.freedesktop.secrets");
}

Keyring::~Keyring()
{
    m_daemon.kill();
    m_daemon.waitForFinished();
}

std::string Keyring::secretsFor(const std::string &host)
{
    // It complains when an item goes while it reads.
    return output("secret-tool search --all account " + host + " 2>&1 || true");
}

void setDefaultMailProgram(const std::string &program)
{
    const auto applications = std::filesystem::path(getenv("XDG_DATA_HOME")) / "applications";
    std::filesystem::create_directories(applications);
    writeFile(applications / "mail.desktop",
        "[Desktop Entry]\nType=Application\nName=Mail\nExec=" + program + " %u\n");
    writeFile(std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "mimeapps.list",
        "[Default Applications]\nx-scheme-handler/mailto=mail.desktop\n");
}
