#pragma once

#include "RAOperationQueue.h"
#include "ScreenColors.h"
#include "ThumbnailCache.h"

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

// Makes thumbnails on the workers of one disk.
class ThumbnailBuilder {
public:
    struct Job {
        std::shared_ptr<IVImage> image;
        QSize box; // device pixels
        bool isAnew = false; // from the file, whatever is stored
        IVColorSpace::Pointer colors = ScreenColors::shared().space();
        std::stop_source stop = {};
        bool isTaken = false; // the builder's
        size_t version = 0; // of the image that the thumbnail was made from
        bool isLost = false; // the file isn't where it was known, so nothing can be said of it
    };
    using JobPtr = std::shared_ptr<Job>;
    // Called on the threads. A null image when it failed or is lost; nothing is told of a job that was
    // stopped.
    using Built = std::function<void(const JobPtr &job, const QImage &thumbnail)>;

    // The queue ends first.
    ThumbnailBuilder(RAOperationQueue &queue, std::shared_ptr<ThumbnailCache> cache, Built built)
        : m_queue(queue)
        , m_cache(std::move(cache))
        , m_built(std::move(built))
    {
    }

    // What to build next, in this order, in place of all that still waits. Jobs that run already go on.
    void setJobs(const std::vector<JobPtr> &jobs);
    // A fraction of the usual speed.
    void setComputationSpeed(double speed);

private:
    void buildNext();
    JobPtr takeNext();
    void build(const JobPtr &job) const;
    QImage thumbnail(Job &job) const;

    RAOperationQueue &m_queue;
    const std::shared_ptr<ThumbnailCache> m_cache;
    const Built m_built;
    std::mutex m_mutex; // guards the jobs
    std::deque<JobPtr> m_waiting;
};
