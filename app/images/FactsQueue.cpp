#include "FactsQueue.h"

#include "onMainThread.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <vector>

#include <QPointer>

namespace {

constexpr int readAtOnce = 4; // so many headers are read before anybody notices
constexpr std::chrono::seconds longestSilence{2};

} // namespace

struct FactsQueue::Reading {
    std::vector<std::shared_ptr<IVImage>> images;
    std::atomic<size_t> taken = 0;
    std::atomic<size_t> done = 0;

    bool isDone() const { return done == images.size(); }
};

FactsQueue::~FactsQueue()
{
    m_readers->cancelAllOperations();
    // A dead disk holds a reader. Only the end of the process frees it.
    if (!m_readers->waitUntilDone(longestSilence))
        m_readers.release();
}

void FactsQueue::whenKnown(const ImageList &images, std::function<void()> work)
{
    const auto reading = std::make_shared<Reading>();
    std::ranges::copy_if(
        images, std::back_inserter(reading->images), [](const auto &image) { return !image->hasFacts(); });
    if (!isBusy() && reading->images.size() <= readAtOnce) {
        for (const auto &image : reading->images)
            image->facts();
        return work();
    }
    m_waiting.push_back({reading, std::move(work)});
    if (m_waiting.size() > 1)
        return;
    read(reading);
    Q_EMIT busyChanged(true);
}

void FactsQueue::read(const std::shared_ptr<Reading> &reading)
{
    const auto readSome = [reading, self = QPointer(this)](const std::stop_token &stop) {
        for (size_t next; !stop.stop_requested() && (next = reading->taken++) < reading->images.size();) {
            try {
                reading->images[next]->facts();
            } catch (const std::exception &error) {
                qWarning("%s can't be read: %s", reading->images[next]->path().c_str(), error.what());
            }
            if (++reading->done < reading->images.size())
                continue;
            onMainThread([self] {
                if (self)
                    self->doWhatIsReady();
            });
        }
    };
    for (int i = 0; i < RAOperationQueue::numberOfCPUs(); ++i)
        m_readers->addOperation(readSome);
}

void FactsQueue::doWhatIsReady()
{
    while (isBusy() && m_waiting.front().reading->isDone()) {
        const auto work = std::move(m_waiting.front().work);
        m_waiting.pop_front();
        if (isBusy())
            read(m_waiting.front().reading);
        else
            Q_EMIT busyChanged(false);
        work();
    }
}

void FactsQueue::finish()
{
    while (isBusy()) {
        const std::shared_ptr<Reading> reading = m_waiting.front().reading;
        const size_t done = reading->done;
        if (!m_readers->waitUntilDone(longestSilence) && reading->done == done)
            return;
        doWhatIsReady();
    }
}
