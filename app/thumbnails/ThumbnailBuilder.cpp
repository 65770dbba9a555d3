/*
 * Builds thumbnails on an operation queue, in the order of the list given last. setJobs replaces
 * the waiting jobs and starts a chain in which each operation takes one job, queues its successor
 * and then builds. The mutex guards the waiting list and the taking of jobs, but isn't held while
 * a picture is made. Results go to m_built from within the operation.
 */
#include "ThumbnailBuilder.h"

#include "CpuRenderer.h"

#include <cmath>

void ThumbnailBuilder::setJobs(const std::vector<JobPtr> &jobs)
{
    {
        std::lock_guard lock(m_mutex);
        m_waiting.clear();
        for (const JobPtr &job : jobs) {
            // A job given again while it is being built must not be built twice.
            if (!job->isTaken)
                m_waiting.push_back(job);
        }
        if (m_waiting.empty())
            return;
    }
    // Running operations go on, and their successors take from the new list.
    m_queue.cancelWaitingOperations();
    m_queue.addOperation([this](std::stop_token) { buildNext(); });
}

void ThumbnailBuilder::setComputationSpeed(double speed)
{
    // Half speed on 8 processors allows 4 operations; a speed near 0 still allows one.
    m_queue.setMaxConcurrentOperationCount(
        std::max(1, int(std::lround(speed * RAOperationQueue::numberOfCPUs()))));
}

// Each wakes the next, so there are as many at work as the queue allows.
void ThumbnailBuilder::buildNext()
{
    const JobPtr job = takeNext();
    if (!job)
        return;
    // Queued before the build, so that another job can start while this one is at work.
    m_queue.addOperation([this](std::stop_token) { buildNext(); });
    build(job);
}

ThumbnailBuilder::JobPtr ThumbnailBuilder::takeNext()
{
    std::lock_guard lock(m_mutex);
    if (m_waiting.empty())
        return nullptr;
    const JobPtr job = m_waiting.front();
    m_waiting.pop_front();
    job->isTaken = true;
    return job;
}

void ThumbnailBuilder::build(const JobPtr &job) const
{
    QImage image;
    try {
        image = thumbnail(*job);
    } catch (const std::exception &error) {
        // The image stays null, and m_built gets it like that.
        qWarning("%s gets no thumbnail: %s", job->image->path().c_str(), error.what());
    }
    // Nobody else would tell of a failure: the file isn't tried again for another size.
    if (!job->stop.stop_requested() || job->image->state() == IVImage::State::Failed)
        m_built(job, image);
}

QImage ThumbnailBuilder::thumbnail(Job &job) const
{
    const std::stop_token stop = job.stop.get_token();
    auto picture = job.isAnew ? nullptr : m_cache->find(*job.image, job.box);
    if (!picture)
        picture = m_cache->make(*job.image, job.box, stop);
    if (!picture) {
        // No picture although the image itself hasn't failed, as opposed to a file that can't be
        // read.
        job.isLost = job.image->state() != IVImage::State::Failed;
        return {};
    }
    job.version = picture->version().number();
    const Edits edits = job.image->knownEdits();
    const double scale = thumbnailGeometry(*picture, edits, job.box).scale;
    const RenderImage recipe = picture->renderImage(0, edits, scale);
    return CpuRenderer().render(
        recipe, QRect(QPoint(), recipe.size()), *job.colors, QImage::Format_ARGB32_Premultiplied, stop);
}
