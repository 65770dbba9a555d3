#include "fileCommands.h"

#include <QClipboard>
#include <QFile>
#include <QGuiApplication>
#include <QMimeData>

#include "KXFileOperation.h"
#include "alert.h"
#include "failureReason.h"
#include "fileUrls.h"
#include "files.h"
#include "freeNames.h"
#include "text.h"

namespace fs = std::filesystem;

fileCommands::Paths fileCommands::pathsOf(const ImageList &images)
{
    Paths paths;
    for (const auto &image : images)
        paths.push_back(image->path());
    return paths;
}

void fileCommands::copy(const Paths &files)
{
    if (!files.empty())
        QGuiApplication::clipboard()->setMimeData(dataOfFiles(files));
}

void fileCommands::cut(const Paths &files)
{
    if (!files.empty())
        QGuiApplication::clipboard()->setMimeData(dataOfFiles(files, FileIntent::Cut));
}

bool fileCommands::canPaste()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    return data && !filesOf(*data).empty();
}

void fileCommands::paste(const fs::path &folder)
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    if (!data)
        return;
    const Paths files = filesOf(*data);
    if (intentOf(*data) == FileIntent::Copy)
        return KXFileOperation::sharedFileOperation().copy(files, folder);
    KXFileOperation::sharedFileOperation().move(files, folder);
    QGuiApplication::clipboard()->clear(); // they won't be there a second time
}

bool fileCommands::rename(const fs::path &file, const QString &name, QWidget *window)
{
    const QString plain = QString(name).replace(QLatin1Char('/'), QLatin1Char(':'));
    const fs::path renamed = file.parent_path() / QFile::encodeName(plain).toStdString();
    if (plain.isEmpty() || renamed == file)
        return false;
    try {
        files::move(file, renamed);
        KXFSRef::moved(file, renamed);
        return true;
    } catch (const fs::filesystem_error &error) {
        const QString reason = error.code() == std::errc::file_exists
            ? text("The name is already taken. Please choose a different name.")
            : failureReason(error);
        alert(window, text("The name of item cannot be changed to “%1”.", {plain}),
            text("The operation couldn't be completed.") + '\n' + reason);
        return false;
    }
}

fs::path fileCommands::createUntitledFolder(const fs::path &folder, QWidget *window)
{
    try {
        const fs::path path = checkForAvailablePath(folder / text("untitled folder").toStdString());
        if (path.empty() || !fs::create_directory(path))
            throw fs::filesystem_error("Can't make", folder, make_error_code(std::errc::file_exists));
        return path;
    } catch (const fs::filesystem_error &error) {
        alert(window, text("There can't be a new folder here."), failureReason(error));
        return {};
    }
}
