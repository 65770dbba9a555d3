#include "UploadTask.h"

#include "CameraCopy.h"
#include "IPTCFields.h"
#include "MoviePoster.h"
#include "SavedPicture.h"
#include "Settings.h"
#include "alert.h"
#include "callDesktop.h"
#include "failureReason.h"
#include "fileContents.h"
#include "fileError.h"
#include "onMainThread.h"
#include "openFiles.h"
#include "text.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>

namespace {

FileTask::Texts uploadTexts(const QString &service)
{
    return {.waiting = "Waiting for export...",
        .status = "Loading image “%1”...",
        .completed = text("%1: Upload complete!", {service}),
        .failed = text("%1: Upload failed!", {service}),
        .work = service,
        .underWay = "An upload is under way."};
}

// Other tasks show their success in the folder. That of an upload can't be seen, so it is told in any case.
void alertIfNotNotified(const WebService &service, const QString &report)
{
    callDesktop("org.freedesktop.Notifications", "GetCapabilities", {}, [=](const QDBusMessage &answer) {
        const QString suppressed = service.name + "AlertSuppress";
        if (answer.type() != QDBusMessage::ErrorMessage || Settings::shared().value(suppressed).toBool())
            return;
        const Alert success{.message = uploadTexts(service.name).completed,
            .information = report,
            .checkBox = text("Don't show this message again"),
            .icon = service.icon};
        if (runAlert(nullptr, success).isChecked)
            Settings::shared().set(suppressed, true);
    });
}

// What was looked at is what goes.
void openMovie(QFile &movie, const std::filesystem::path &path)
{
    FileDescriptor file = openRegularFile(path);
    if (!file.isOpen())
        throwFileError("open", path);
    checkMovie(pathOfOpenFile(file));
    if (!movie.open(file.release(), QIODevice::ReadOnly, QFile::AutoCloseHandle))
        throwFileError("open", path);
}

} // namespace

UploadTask::UploadTask(const WebAccountObject &account, std::vector<Entry> entries, const AlbumChoice &album,
    const ShareSettings &settings)
    : FileTask(uploadTexts(account.name), entries.size())
    , m_service(*WebService::named(account.name))
    , m_account(account)
    , m_entries(std::move(entries))
    , m_album(album)
    , m_settings(settings)
    , m_numberStopped(numberOfItems())
{
}

void UploadTask::begin(const std::stop_token &stop)
{
    if (m_album.isNew())
        setStatus(text("Creating album..."));
    try {
        m_client = m_service.signedInClient(m_account, stop);
        m_client->setPatient([this](std::chrono::seconds time) { showPause(time); });
        m_client->openAlbum(m_album);
    } catch (const std::runtime_error &error) {
        if (!stop.stop_requested())
            m_numberStopped = 0;
        if (!m_client || !m_album.isNew())
            throw;
        throw std::runtime_error(
            text("Failed to create album named “%1”: %2", {m_album.title, failureReason(error)})
                .toStdString());
    }
}

FileTask::Outcome UploadTask::process(size_t item, const std::stop_token &stop)
{
    --m_numberStopped;
    try {
        send(item, stop);
    } catch (const NotFiled &error) {
        ++m_numberNotFiled;
        setFailed(item, error);
    } catch (const ServiceLost &error) {
        for (; item < numberOfItems(); ++item)
            setFailed(item, error);
        m_numberStopped = 0;
        return Outcome::Stopped;
    } catch (const std::exception &) {
        m_numberStopped += stop.stop_requested();
        throw;
    }
    ++m_numberArrived;
    return Outcome::Done;
}

void UploadTask::showPause(std::chrono::seconds time)
{
    const QTime end = QTime::currentTime().addSecs(int(time.count()));
    setStatus(text(
        "%1 takes no more until %2...", {m_service.name, QLocale().toString(end, QLocale::ShortFormat)}));
}

SaveSettings UploadTask::saveSettings(const IVImage &image, const PictureDescription &description) const
{
    SaveSettings settings = m_settings.toSave();
    settings.date = image.exifDate(); // or none, so that the same picture makes the same file again
    if (m_service.has(WebService::TakesTIFF) && m_settings.quality >= 1)
        settings.type = "public.tiff";
    if (m_service.has(WebService::KeepsPlainFiles)) {
        settings.preset.values = {{IVMakeIPTCTag("Headline"), description.title},
            {IVMakeIPTCTag("Caption/Abstract"), description.caption},
            {IVMakeIPTCTag("Keywords"), description.tags}};
    }
    return settings;
}

void UploadTask::send(size_t item, const std::stop_token &stop)
{
    m_client->checkPatience();
    const Entry &entry = m_entries[item];
    IVImage &image = *entry.image;
    const auto progress = [&](double part) {
        setStatus(text("Exporting %1/%2: “%3” - %4%...",
            {QString::number(item + 1), QString::number(numberOfItems()), image.name(),
                QString::number(int(part * 100))}));
        setProgress(item, part);
    };
    const PictureDescription description =
        (entry.description ? *entry.description : PictureDescription::of(image))
            .completedBy(m_account.info, entry.options);

    if (image.kind() == IVImage::Kind::Movie && m_service.has(WebService::TakesMovies)) {
        std::optional<CameraCopy> copy;
        if (const auto &item = image.cameraFile())
            copy.emplace(*item, image.path().filename(), stop);
        const std::filesystem::path path = copy ? copy->path() : image.path();
        QFile movie;
        openMovie(movie, path);
        return m_client->upload(
            {image.name(), "application/octet-stream", &movie, description, entry.isCover, progress});
    }
    const SaveSettings settings = saveSettings(image, description);
    const bool isTIFF = settings.type == "public.tiff";
    QBuffer copy;
    copy.setData(SavedPicture(image, settings, stop).data());
    copy.open(QIODevice::ReadOnly);
    progress(0);
    m_client->upload({QFileInfo(image.name()).completeBaseName() + (isTIFF ? ".tif" : ".jpg"),
        isTIFF ? "image/tiff" : "image/jpeg", &copy, description, entry.isCover, progress});
}

// What an album holds is given up only for all of the new pictures.
void UploadTask::finish(const std::stop_token &)
{
    const std::unique_ptr<ServiceClient> client = std::move(m_client);
    if (client && isComplete()) {
        setStatus(text(m_album.replaces ? "Modifying photoset..." : "Upload complete..."));
        client->completeAlbum();
    }
    if (m_numberArrived > 0 && m_numberArrived - m_numberNotFiled + m_numberStopped == numberOfItems())
        onMainThread([&service = m_service, report = summary({})] { alertIfNotNotified(service, report); });
}

QString UploadTask::summary(const QStringList &) const
{
    const size_t failed = numberOfItems() - m_numberArrived - m_numberStopped;
    if (m_numberArrived + failed == 0)
        return {};
    QStringList sentences{text(failed ? "Uploaded %1 images, failed %2 images." : "Uploaded %1 images.",
        {QString::number(m_numberArrived), QString::number(failed)})};
    if (m_numberStopped > 0)
        sentences.append(text("Stopped with %1 to go.", {QString::number(m_numberStopped)}));
    if (m_album.replaces && !isComplete())
        sentences.append(text("The album keeps what it had."));
    return sentences.join(' ');
}
