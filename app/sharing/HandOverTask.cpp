#include "HandOverTask.h"

#include "CameraItem.h"
#include "FileDescriptor.h"
#include "MoviePoster.h"
#include "SavedPicture.h"
#include "ScratchFolder.h"
#include "fileContents.h"
#include "fileError.h"
#include "freeNames.h"
#include "onMainThread.h"
#include "openFiles.h"
#include "trustedLinks.h"

#include <climits>

#include <QRegularExpression>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Scripts and D-Bus stand between here and the other program. They take names for text, and lose those with
// line breaks or backslashes.
std::string copyName(const IVImage &image)
{
    const std::string ending = ".jpg";
    QString stem = QString::fromStdString(image.path().stem());
    stem.replace(QRegularExpression(R"([\\\p{Cc}\x{FFFD}])"), "_");
    return shortened(stem.toStdString(), NAME_MAX - ending.size()) + ending;
}

// Whether somebody else can put another file there, now or once a folder has another name.
bool isReplaceableByOthers(const fs::path &file)
{
    const auto isOurs = [](const struct stat &status) {
        return status.st_uid == geteuid() || status.st_uid == 0;
    };
    struct stat inside;
    if (lstat(file.c_str(), &inside))
        return true;
    for (fs::path path = file; path.has_relative_path(); path = path.parent_path()) {
        struct stat folder;
        if (lstat(path.parent_path().c_str(), &folder) || !isOurs(folder))
            return true;
        const bool isEverybodys = folder.st_mode & (S_IWGRP | S_IWOTH);
        const bool staysWithOwner = folder.st_mode & S_ISVTX;
        if (isEverybodys && !(staysWithOwner && isOurs(inside)))
            return true;
        inside = folder;
    }
    return false;
}

// What was looked at is what goes.
fs::path movieToSend(const fs::path &movie)
{
    const FileDescriptor file = openRegularFile(movie);
    if (!file.isOpen())
        throwFileError("open", movie);
    checkMovie(pathOfOpenFile(file));
    if (!isReplaceableByOthers(movie))
        return movie;
    const fs::path copy = ScratchFolder::shared().makeFolder() / movie.filename();
    fs::copy_file(pathOfOpenFile(file), copy);
    return copy;
}

fs::path copyFromCamera(const IVImage &image, const std::stop_token &stop)
{
    const fs::path copy = checkForAvailablePath(ScratchFolder::shared().path() / image.path().filename());
    image.cameraFile()->download(copy, stop, [](double) {});
    return copy;
}

} // namespace

HandOverTask::HandOverTask(const ImageList &images, const ShareSettings &settings, Receiver receiver)
    : FileTask({.waiting = "Waiting for export...",
                   .status = "Exporting %2/%3: “%1”...",
                   .failed = "Sharing failed",
                   .underWay = "An export is under way."},
        size_t(images.size()))
    , m_images(images)
    , m_settings(settings)
    , m_receiver(std::move(receiver))
{
}

FileTask::Outcome HandOverTask::process(size_t item, const std::stop_token &stop)
{
    IVImage &image = *m_images[qsizetype(item)];
    if (image.kind() == IVImage::Kind::Movie) {
        m_files.push_back(movieToSend(
            image.isOnDisk() ? trustedLinks::resolved(image.path()) : copyFromCamera(image, stop)));
        return Outcome::Done;
    }
    const QByteArray bytes = SavedPicture(image, m_settings.toSave(), stop).data();
    if (m_folder.empty())
        m_folder = ScratchFolder::shared().makeFolder();
    const fs::path wanted = m_folder / copyName(image);
    fs::path copy = wanted;
    for (int number = 2; isTaken(copy); ++number)
        copy = numberedPath(wanted, number);
    const FileDescriptor file(open(copy.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!file.isOpen())
        throwFileError("open", copy);
    writeBytes(file, bytes.constData(), size_t(bytes.size()), copy);
    m_files.push_back(copy);
    return Outcome::Done;
}

// After a stop the other program gets what is ready, unless this one quits and takes the copies with it.
void HandOverTask::finish(const std::stop_token &stop)
{
    const bool isQuitting = stop.stop_requested() && !onMainThreadAndWait([] {});
    if (!m_files.empty() && !isQuitting)
        m_receiver(m_files);
}
