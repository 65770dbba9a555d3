#include "commandLine.h"

#include "DiskQueues.h"
#include "PathSetting.h"
#include "fileUrls.h"
#include "text.h"

#include <algorithm>
#include <iostream>
#include <tuple>

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QRegularExpression>
#include <QUrl>

namespace fs = std::filesystem;
using Message = AppInstance::Message;

namespace {

// The running program has another working folder.
fs::path absolutePath(const QByteArray &name)
{
    std::error_code noWorkingFolder;
    const fs::path path = fs::absolute(storedPath::read(name), noWorkingFolder);
    // After a link, ".." leads elsewhere than it seems to.
    const bool goesUp = std::ranges::find(path, "..") != path.end();
    const fs::path plain = goesUp ? fs::weakly_canonical(path, noWorkingFolder) : path.lexically_normal();
    return plain.has_filename() ? plain : plain.parent_path(); // shells end folders with a slash
}

// By the schemes of the desktop file.
bool isCallback(const QByteArray &argument)
{
    return QString(argument).contains(QRegularExpression(R"(^(org\.vosk\.vosk\.\w+|db-\w+)://)"));
}

std::nullopt_t complain(const QString &complaint)
{
    std::cerr << complaint.toStdString() << '\n';
    return std::nullopt;
}

QString usage()
{
    return text("Usage: Vosk [OPTION]… [FILE | FOLDER]…\n"
                "Browse, view and edit images. Files and folders may be paths or file: URLs.\n\n"
                "  --open-clipboard  open the file or path that was copied\n"
                "  -h, --help        show this help\n"
                "  --version         show the version\n"
                "  --                take all that follows as files");
}

} // namespace

fs::path copiedPath()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    if (!data)
        return {};
    if (const auto files = filesOf(*data); !files.empty())
        return files.front();
    const QString name = data->text().trimmed();
    return name.isEmpty() ? fs::path() : absolutePath(name.toUtf8());
}

QString answerToCommandLine(std::span<char *const> arguments)
{
    for (const QByteArray argument : arguments) {
        if (argument == "--")
            break;
        if (argument == "--help" || argument == "-h")
            return usage();
        if (argument == "--version")
            return "Vosk " VOSK_VERSION;
    }
    return {};
}

std::optional<Message> messageOfCommandLine(std::span<char *const> arguments)
{
    Message message;
    bool takesOptions = true;
    for (const QByteArray argument : arguments) {
        if (isCallback(argument)) {
            message.callback = argument;
        } else if (const fs::path file = fileOf(QUrl::fromEncoded(argument)); file.is_absolute()) {
            message.paths.push_back(absolutePath(file.c_str()));
        } else if (!takesOptions || !argument.startsWith('-')) {
            message.paths.push_back(absolutePath(argument));
        } else if (argument == "--") {
            takesOptions = false;
        } else if (argument == "--open-clipboard") {
            if (QGuiApplication::platformName().startsWith("wayland"))
                return Message{Message::Kind::Clipboard};
            const fs::path copied = copiedPath();
            if (copied.empty())
                return complain(text("Error: couldn't open file."));
            return Message{Message::Kind::Service, {copied}};
        } else if (!argument.startsWith("--KXDebug=")) {
            return complain(
                text("Vosk: unknown option “%1”. Try “Vosk --help”.", {QString::fromUtf8(argument)}));
        }
    }
    return message;
}

bool checkFilesExist(const Message &message)
{
    DiskQueues questions(std::chrono::seconds(1)); // a disk that doesn't answer keeps no window from opening
    bool exist = true;
    for (const fs::path &path : message.paths) {
        const auto error = std::make_shared<std::error_code>();
        questions.addOperation(0, [=](const std::stop_token &) { std::ignore = fs::status(path, *error); });
        if (!questions.waitUntilDone(0))
            break;
        if (*error) {
            complain(text("Vosk: can't open “%1”: %2",
                {QString::fromStdString(path), QString::fromStdString(error->message())}));
            exist = false;
        }
    }
    return exist;
}
