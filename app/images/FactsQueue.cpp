#include "FactsQueue.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <set>
#include <utility>
#include <vector>

#include <QPointer>

namespace {

constexpr size_t readAtOnce = 4; // so many headers are read before anybody notices
constexpr std::chrono::seconds longestStandstill{1}; // of the windows, meanwhile

uint64_t diskOf(const IVImage &image)
{
    return image.fsRef().identity().device;
}

} // namespace

struct FactsQueue::Reading {
    std::vector<std::shared_ptr<IVImage>> images;
    std::atomic<size_t> taken = 0;
    std::atomic<size_t> done = 0;

    bool isDone() const { return done == images.size(); }
};

FactsQueue::FactsQueue(std::chrono::milliseconds patience)
{
    m_patience.setInterval(patience);
    connect(&m_patience, &QTimer::timeout, this, &FactsQueue::checkProgress);
}

FactsQueue::~FactsQueue()
{
    dismissReaders(longestStandstill);
}

// A dead disk holds a reader. Only the end of the process frees it.
void FactsQueue::dismissReaders(std::chrono::milliseconds limit)
{
    auto readers = std::exchange(m_readers, std::make_unique<RAOperationQueue>());
    readers->cancelAllOperations();
    if (!readers->waitUntilDone(limit))
        readers.release();
}

void FactsQueue::whenKnown(const ImageList &images, std::function<void()> work)
{
    const auto reading = std::make_shared<Reading>();
    std::ranges::copy_if(
        images, std::back_inserter(reading->images), [](const auto &image) { return !image->hasFacts(); });
    if (!isBusy()) {
        read(reading);
        if (reading->images.size() <= readAtOnce
            && (reading->isDone() || m_readers->waitUntilDone(longestStandstill))) {
            m_patience.stop();
            return work();
        }
    }
    m_waiting.push_back({reading, std::move(work)});
    if (m_waiting.size() == 1)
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
    for (int i = 0; i < std::min<int>(RAOperationQueue::numberOfCPUs(), reading->images.size()); ++i)
        m_readers->addOperation(readSome);
    m_doneBefore = 0;
    m_patience.start();
}

void FactsQueue::goOn()
{
    if (isBusy())
        return read(m_waiting.front().reading);
    m_patience.stop();
    Q_EMIT busyChanged(false);
}

void FactsQueue::doWhatIsReady()
{
    while (isBusy() && m_waiting.front().reading->isDone()) {
        const auto work = std::move(m_waiting.front().work);
        m_waiting.pop_front();
        goOn();
        work();
    }
}

void FactsQueue::checkProgress()
{
    const Reading &reading = *m_waiting.front().reading;
    const size_t done = reading.done;
    if (std::exchange(m_doneBefore, done) == done && !reading.isDone())
        giveUpSilentDisks();
    doWhatIsReady();
}

// Work for other disks would wait behind them for ever.
void FactsQueue::giveUpSilentDisks()
{
    dismissReaders({});
    std::set<uint64_t> silent;
    for (const auto &image : m_waiting.front().reading->images) {
        if (!image->hasFacts())
            silent.insert(diskOf(*image));
    }
    const auto isOutOfReach = [&](const auto &image) {
        return !image->hasFacts() && silent.contains(diskOf(*image));
    };
    std::erase_if(m_waiting, [&](const Waiting &waiting) {
        if (std::ranges::none_of(waiting.reading->images, isOutOfReach))
            return false;
        for (const auto &image : waiting.reading->images)
            ImageNews::shared().reportSavingFailed(image->fsRef(), IVEditingObject::reasonOfSilence());
        return true;
    });
    goOn();
}

void FactsQueue::finish()
{
    while (isBusy()) {
        m_readers->waitUntilDone(m_patience.intervalAsDuration());
        checkProgress();
    }
}
