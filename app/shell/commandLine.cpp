#include "commandLine.h"

#include "PathSetting.h"
#include "fileUrls.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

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
    return goesUp ? fs::weakly_canonical(path, noWorkingFolder) : path.lexically_normal();
}

std::optional<Message> messageOfClipboard()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    if (!data)
        return std::nullopt;
    if (const auto files = filesOf(*data); !files.empty())
        return Message{Message::Kind::Service, {files.front()}};
    const QString name = data->text().trimmed();
    if (name.isEmpty())
        return std::nullopt;
    return Message{Message::Kind::Service, {absolutePath(name.toUtf8())}};
}

} // namespace

std::optional<Message> messageOfCommandLine(std::span<char *const> arguments)
{
    Message message;
    for (const QByteArray argument : arguments) {
        if (argument == "--open-clipboard")
            return messageOfClipboard();
        if (!argument.startsWith("--KXDebug="))
            message.paths.push_back(absolutePath(argument));
    }
    return message;
}
