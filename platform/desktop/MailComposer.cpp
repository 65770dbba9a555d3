#include "MailComposer.h"

#include "glibObjects.h"
#include "text.h"

#include <chrono>
#include <thread>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusUnixFileDescriptor>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QStandardPaths>
#include <QTimer>
#include <QUuid>

#include <fcntl.h>
#include <gio/gio.h>

namespace {

using Attachments = std::vector<std::filesystem::path>;

// A mail program may stay as long as its message is written. One that fails does so at once.
constexpr std::chrono::milliseconds timeToFail{3000};

// The bus throws out whoever sends more open files at once, for the rest of the program's life.
constexpr size_t mostFilesInMessage = 16;
// The portal may have to start first. Who gives up on it too early has two messages open.
constexpr std::chrono::milliseconds timeForPortal{20'000};

ObjectPtr<GAppInfo> defaultMailProgram()
{
    return ObjectPtr<GAppInfo>(g_app_info_get_default_for_uri_scheme("mailto"));
}

// Waits for what became of a request to the desktop's portal.
class PortalResponse : public QEventLoop {
    Q_OBJECT
public Q_SLOTS:
    void arrive(uint response) { exit(int(response)); }
};

bool composeByPortal(const QString &subject, const Attachments &attachments)
{
    if (attachments.size() > mostFilesInMessage)
        return false;
    constexpr int failed = 2;
    const QString portal = "org.freedesktop.portal.Desktop";
    const QString path = "/org/freedesktop/portal/desktop";
    qDBusRegisterMetaType<QList<QDBusUnixFileDescriptor>>();
    QList<QDBusUnixFileDescriptor> files;
    for (const auto &attachment : attachments) {
        files.emplaceBack().giveFileDescriptor(open(attachment.c_str(), O_RDONLY | O_CLOEXEC));
        if (!files.last().isValid())
            return false;
    }

    // The request's path is known beforehand, so that no answer can come too early.
    QDBusConnection bus = QDBusConnection::sessionBus();
    const QString token = "vosk" + QUuid::createUuid().toString(QUuid::Id128);
    const QString request = path + "/request/" + bus.baseService().mid(1).replace('.', '_') + '/' + token;
    PortalResponse response;
    bus.connect({}, request, "org.freedesktop.portal.Request", "Response", &response, SLOT(arrive(uint)));

    QDBusMessage call =
        QDBusMessage::createMethodCall(portal, path, "org.freedesktop.portal.Email", "ComposeEmail");
    call << QString()
         << QVariantMap{{"handle_token", token}, {"subject", subject},
                {"attachment_fds", QVariant::fromValue(files)}};
    if (bus.call(call, QDBus::Block, int(timeForPortal.count())).type() != QDBusMessage::ReplyMessage)
        return false;
    QTimer::singleShot(timeToFail, &response, &QEventLoop::quit);
    return response.exec() != failed;
}

bool composeByProgram(const QByteArrayList &arguments)
{
    std::vector<const char *> words;
    for (const QByteArray &argument : arguments)
        words.push_back(argument.constData());
    words.push_back(nullptr);
    const ObjectPtr<GSubprocess> process(g_subprocess_newv(words.data(), G_SUBPROCESS_FLAGS_NONE, nullptr));
    if (!process)
        return false;
    for (const QDeadlineTimer deadline(timeToFail); !deadline.hasExpired();) {
        if (!g_subprocess_get_identifier(process.get()))
            return g_subprocess_get_successful(process.get());
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return true;
}

QByteArrayList xdgEmailArguments(const QString &subject, const Attachments &attachments)
{
    QByteArrayList arguments{"xdg-email", "--utf8", "--subject", subject.toUtf8()};
    for (const auto &attachment : attachments)
        arguments << "--attach" << attachment.c_str();
    return arguments;
}

// Its one argument is a list of its own, in which commas and apostrophes have a meaning.
QByteArrayList thunderbirdArguments(
    const QByteArray &program, const QString &subject, const Attachments &attachments)
{
    QByteArrayList addresses;
    for (const auto &attachment : attachments)
        addresses << "file://" + QByteArray(attachment.c_str()).toPercentEncoding("/");
    return {program, "-compose",
        "subject='" + QString(subject).replace('\'', u'’').toUtf8() + "',attachment='" + addresses.join(',')
            + '\''};
}

} // namespace

QList<MailComposer::Client> MailComposer::installedClients()
{
    if (QStandardPaths::findExecutable("thunderbird").isEmpty())
        return {Client::Default};
    return {Client::Default, Client::Thunderbird};
}

QString MailComposer::nameOf(Client client)
{
    if (client == Client::Thunderbird)
        return "Thunderbird";
    const ObjectPtr<GAppInfo> program = defaultMailProgram();
    return program
        ? text("Default Mail Program (%1)", {QString::fromUtf8(g_app_info_get_name(program.get()))})
        : text("Default Mail Program");
}

bool MailComposer::compose(Client client, const QString &subject, const Attachments &attachments)
{
    if (client == Client::Thunderbird)
        return composeByProgram(thunderbirdArguments("thunderbird", subject, attachments));
    // xdg-email pastes names into Thunderbird's list as they are: one could add a recipient.
    const ObjectPtr<GAppInfo> standard = defaultMailProgram();
    const QByteArray program = standard ? g_app_info_get_executable(standard.get()) : nullptr;
    if (program.contains("thunderbird"))
        return composeByProgram(thunderbirdArguments(program, subject, attachments));
    return composeByPortal(subject, attachments) || composeByProgram(xdgEmailArguments(subject, attachments));
}

#include "MailComposer.moc"
