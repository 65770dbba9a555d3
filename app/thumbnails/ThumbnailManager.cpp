/*
 * Turns what views want to show into jobs for one builder per disk, and keeps the results in
 * memory up to a budget. A change of wishes rebuilds the job table, takes over jobs that are still
 * wanted and stops the others; each builder then gets its new list. Results come back from the
 * workers to the main thread, where they are stored and announced. News of changed looks, colours
 * or moved files drops the jobs concerned and runs the same path again, while old pixmaps stay on
 * show until new ones replace them.
 */
#include "ThumbnailManager.h"

#include "IVDirectory.h"
#include "IVDirectoryRoot.h"
#include "ImageManager.h"
#include "ImageNews.h"
#include "isInside.h"
#include "onMainThread.h"

#include <algorithm>
#include <utility>

namespace {

// Used twice: as the limit of the pixmaps in memory, and in updateJobs() as the limit of what is
// asked for. If the second were larger, thumbnails would push each other out and be built again.
constexpr int budget = 256 * 1024; // kilobytes

// While a picture loads that somebody waits for.
constexpr double reducedSpeed = 0.25;

std::unordered_set<std::string> namesOf(const ImageList &images)
{
    std::unordered_set<std::string> names;
    for (const auto &image : images)
        names.insert(image->path().filename());
    return names;
}

} // namespace

ThumbnailManager::ThumbnailManager(const std::filesystem::path &database)
    : m_cache(std::make_shared<ThumbnailCache>(database))
    , m_thumbnails(budget)
{
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, &ThumbnailManager::lookChanged);
    connect(&ScreenColors::shared(), &ScreenColors::changed, this, [this] {
        const QList<KXFSRef> known = m_thumbnails.keys();
        QSet<KXFSRef> files(known.begin(), known.end());
        // Jobs took the colours of the moment when they were made, and their files may have no
        // thumbnail in memory yet, so they are added.
        for (const auto &[key, job] : m_jobs)
            files.insert(job->image->fsRef());
        lookChanged(files);
    });
    connect(&ImageManager::shared(), &ImageManager::busyChanged, this, [this](bool busy) {
        // Remembered as well, for builders that startJobs() makes later.
        m_speed = busy ? reducedSpeed : 1;
        for (const auto &[disk, builder] : m_builders)
            builder->setComputationSpeed(m_speed);
    });
    connect(&VolumeTable::shared(), &VolumeTable::changed, this,
        [this] { m_cache->database().volumesChanged(); });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this, &ThumbnailManager::moved);
    connect(&IVDirectoryRoot::sharedRoot(), &IVDirectoryRoot::scanEnded, this,
        [this](const std::shared_ptr<IVDirectory> &folder) {
            // The list of images is captured at once; the names are gathered only when the
            // database calls for them.
            m_cache->database().keepOnly(
                folder->path(), [images = folder->images()] { return namesOf(images); });
        });
}

ThumbnailManager::~ThumbnailManager()
{
    for (const auto &[key, job] : m_jobs)
        job->stop.request_stop();
}

void ThumbnailManager::setWanted(const QObject *owner, const ImageList &images, QSize box)
{
    const auto forget = [this](const QObject *owner) {
        return std::erase_if(m_wishes, [owner](const Wish &wish) { return wish.owner == owner; }) > 0;
    };
    // Whoever has a wish already is connected. Connecting on each call would run this once for
    // every wish that was ever made.
    if (!forget(owner)) {
        connect(owner, &QObject::destroyed, this, [this, forget](const QObject *owner) {
            forget(owner);
            // Later: the window that hears of it may be half destroyed now.
            onMainThread(this, [this] { updateJobs(); });
        });
    }
    // The latest wish goes to the front, and updateJobs() serves the front first.
    m_wishes.insert(m_wishes.begin(), {owner, images, box});
    updateJobs();
}

void ThumbnailManager::updateJobs()
{
    // The table is filled anew from the wishes. What is left in the old one at the end is wanted
    // by nobody.
    auto known = std::exchange(m_jobs, {});
    std::vector<ThumbnailBuilder::JobPtr> jobs;
    int room = budget;
    for (const Wish &wish : m_wishes) {
        for (const auto &image : wish.images) {
            // Images that are ready count too, since they need their memory. If a box costs 256
            // kilobytes, 262144 / 256 = 1024 images have room. Once this is negative it stays so,
            // and the wishes that follow end at their first image.
            room -= kilobytes(wish.box);
            if (room < 0)
                break; // it would push out what is more urgent
            if (isReady(*image, wish.box))
                continue;
            const JobKey key(image->fsRef(), wish.box.width(), wish.box.height());
            // Two views that want the same file in the same size share one job, at the place of
            // the more urgent wish.
            ThumbnailBuilder::JobPtr &job = m_jobs[key];
            if (job)
                continue;
            // A job that waits or runs already goes on. The null left behind spares it from being
            // stopped below.
            job = std::exchange(known[key], nullptr);
            if (!job)
                job = std::make_shared<ThumbnailBuilder::Job>(
                    image, wish.box, m_refreshed.contains(image->fsRef()));
            jobs.push_back(job);
        }
    }
    for (const auto &[key, job] : known) {
        if (job)
            job->stop.request_stop();
    }
    startJobs(jobs);
    if (std::exchange(m_isBusy, !m_jobs.empty()) != m_isBusy)
        Q_EMIT busyChanged(m_isBusy);
}

void ThumbnailManager::startJobs(const std::vector<ThumbnailBuilder::JobPtr> &jobs)
{
    std::map<uint64_t, std::vector<ThumbnailBuilder::JobPtr>> byDisk;
    for (const ThumbnailBuilder::JobPtr &job : jobs) {
        const uint64_t disk = job->image->fsRef().identity().device;
        byDisk[disk].push_back(job);
        std::unique_ptr<ThumbnailBuilder> &builder = m_builders[disk];
        if (builder)
            continue;
        builder = std::make_unique<ThumbnailBuilder>(
            m_queues.queueOf(disk), m_cache, [this](const auto &built, const QImage &image) {
                // Called on a worker, so only the QImage travels; finish() makes the pixmap on the
                // main thread.
                onMainThread(this, [this, built, image] { finish(built, image); });
            });
        builder->setComputationSpeed(m_speed);
    }
    // Builders without new jobs are told as well: they get an empty list, which clears what still
    // waits there.
    for (const auto &[disk, builder] : m_builders)
        builder->setJobs(byDisk[disk]);
}

// Asking keeps a thumbnail in memory. A file that failed is tried again when it changes.
bool ThumbnailManager::isReady(const IVImage &image, QSize box) const
{
    if (image.state() == IVImage::State::Failed)
        return true;
    // A folder that is shown again has new images. They learn on the way what their files hold by now. A
    // camera's preview teaches nothing, so it isn't fetched for that.
    const size_t version = image.versionNumber();
    if (image.isOnDisk() && !version)
        return false;
    const Thumbnails *known = m_thumbnails.object(image.fsRef());
    return known && std::ranges::any_of(*known, [&](const Thumbnail &thumbnail) {
        // A version of 0 marks a look that is out of date, so it is never ready. For files on a
        // disk the version must also be the one that the image knows now.
        return thumbnail.box == box && thumbnail.version
            && (!image.isOnDisk() || thumbnail.version == version);
    });
}

void ThumbnailManager::finish(const ThumbnailBuilder::JobPtr &job, const QImage &image)
{
    const auto known = m_jobs.find({job->image->fsRef(), job->box.width(), job->box.height()});
    // The job itself is compared, not just the key: after a restart another job may stand under
    // the same key, and the old one's late result must not take its place.
    if (known == m_jobs.end() || known->second != job) { // nobody wants it any more
        if (job->image->state() == IVImage::State::Failed)
            Q_EMIT failed(job->image);
        return;
    }
    m_jobs.erase(known);
    // The new copy has been tried for, so later jobs may use what is stored again.
    m_refreshed.remove(job->image->fsRef());
    if (!image.isNull()) {
        // Kept before it is announced, so that whoever hears of it finds it with thumbnail().
        keep(job->image->fsRef(), {job->box, QPixmap::fromImage(image), job->version});
        Q_EMIT available(job->image);
    } else if (!job->isLost) { // else the news of its move or end will come
        Q_EMIT failed(job->image);
    }
    if (m_jobs.empty() && std::exchange(m_isBusy, false))
        Q_EMIT busyChanged(false);
}

void ThumbnailManager::keep(const KXFSRef &file, const Thumbnail &thumbnail)
{
    // Taken out of the cache, which hands over ownership, because the cost changes and can only be
    // given with an insertion.
    std::unique_ptr<Thumbnails> thumbnails(m_thumbnails.take(file));
    if (!thumbnails)
        thumbnails = std::make_unique<Thumbnails>();
    // Other sizes stay while a view shows them.
    std::erase_if(*thumbnails, [&](const Thumbnail &old) {
        return old.box == thumbnail.box
            || std::ranges::none_of(m_wishes, [&](const Wish &wish) { return wish.box == old.box; });
    });
    // The newest stands last, which thumbnail() relies on when no size fits.
    thumbnails->push_back(thumbnail);
    int cost = 0;
    for (const Thumbnail &kept : *thumbnails)
        cost += kilobytes(kept.pixmap.size());
    // The cache owns the list from here on and may delete it at once if it costs more than the
    // whole budget, so it must not be touched afterwards.
    m_thumbnails.insert(file, thumbnails.release(), cost);
}

QPixmap ThumbnailManager::thumbnail(const std::shared_ptr<IVImage> &image, QSize box)
{
    const Thumbnails *known = m_thumbnails.object(image->fsRef());
    if (!known)
        return {};
    const auto fitting =
        std::ranges::find_if(*known, [box](const Thumbnail &thumbnail) { return thumbnail.box == box; });
    // Without the exact size, the latest of another size stands in for it.
    return fitting != known->end() ? fitting->pixmap : known->back().pixmap;
}

void ThumbnailManager::refresh(const ImageList &images)
{
    for (const auto &image : images) {
        // updateJobs() reads this mark when it makes a job, which then ignores the stored copy;
        // finish() takes it away.
        m_refreshed.insert(image->fsRef());
        image->contentChanged();
    }
}

void ThumbnailManager::lookChanged(const QSet<KXFSRef> &files)
{
    for (const KXFSRef &file : files) {
        if (Thumbnails *known = m_thumbnails.object(file)) {
            // The pixmap stays, so views have something to show until the new one is there.
            for (Thumbnail &thumbnail : *known)
                thumbnail.version = 0;
        }
    }
    restart([&](const IVImage &image) { return files.contains(image.fsRef()); });
}

// Jobs may have looked for their files where these aren't any more.
void ThumbnailManager::moved(const std::filesystem::path &from, const std::filesystem::path &to)
{
    // The database comes first, so that jobs started again look for their copies under the new
    // paths.
    m_cache->database().moved(from, to);
    restart([&](const IVImage &image) { return isInside(image.path(), to); });
}

void ThumbnailManager::restart(const std::function<bool(const IVImage &)> &isMeant)
{
    // They leave the table before updateJobs() runs, which would otherwise take the stopped jobs
    // over as still wanted instead of making new ones.
    std::erase_if(m_jobs, [&](const auto &item) {
        const bool ends = isMeant(*item.second->image);
        if (ends)
            item.second->stop.request_stop();
        return ends;
    });
    updateJobs();
}
