#include "FactsQueue.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <map>
#include <utility>

#include <QPointer>

namespace {

constexpr uint64_t noDisk = 0;
constexpr qsizetype readAtOnce = 4; // so many headers are read before anybody notices
constexpr std::chrono::milliseconds longestStandstill{400}; // of the windows, meanwhile

uint64_t diskOf(const IVImage &image)
{
    return image.fsRef().identity().device;
}

} // namespace

// What workers have to do for one piece of work.
class FactsQueue::Parts {
public:
    Parts(FactsQueue &queue, size_t number, const ImageList &unread = {})
        : queue(&queue)
        , images(unread)
        , m_left(number)
    {
        if (number == 0)
            m_end.set_value();
    }

    const QPointer<FactsQueue> queue; // for the main thread
    const ImageList images; // whose files are read

    // True when it was the last one.
    bool endOne()
    {
        if (--m_left > 0)
            return false;
        m_end.set_value();
        return true;
    }

    bool areDone(std::chrono::milliseconds limit = {}) const
    {
        return m_areDone.wait_for(limit) == std::future_status::ready;
    }

private:
    std::atomic<size_t> m_left;
    std::promise<void> m_end;
    const std::future<void> m_areDone = m_end.get_future();
};

FactsQueue::FactsQueue(std::chrono::milliseconds patience)
    : m_readers(patience, RAOperationQueue::numberOfCPUs())
{
    m_patience.setInterval(patience);
    connect(&m_patience, &QTimer::timeout, this, &FactsQueue::giveUpSilentDisks);
}

void FactsQueue::whenKnown(const ImageList &images, std::function<void()> work)
{
    ImageList unread;
    std::ranges::copy_if(
        images, std::back_inserter(unread), [](const auto &image) { return !image->hasFacts(); });
    const auto reading = std::make_shared<Parts>(*this, unread.size(), unread);
    std::map<uint64_t, ImageList> byDisk;
    for (const auto &image : std::as_const(unread))
        byDisk[diskOf(*image)].append(image);
    for (const auto &[disk, images] : byDisk)
        readFrom(0, images, disk, reading);
    if (!isBusy() && unread.size() <= readAtOnce && reading->areDone(longestStandstill))
        return work();
    m_waiting.push_back({reading, std::move(work)});
    updateBusy();
}

void FactsQueue::workThrough(
    size_t numberOfParts, const std::function<void(size_t part)> &work, std::function<void()> rest)
{
    const auto parts = std::make_shared<Parts>(*this, numberOfParts);
    m_waiting.push_front({parts, std::move(rest)});
    updateBusy();
    const auto shared = std::make_shared<const std::function<void(size_t)>>(work);
    for (size_t part = 0; part < numberOfParts; ++part)
        begin(noDisk, parts, [=] { (*shared)(part); });
}

// One begins the next, on whichever worker is free: to add thousands at once would hold up the window.
void FactsQueue::readFrom(
    qsizetype index, const ImageList &images, uint64_t disk, const std::shared_ptr<Parts> &parts)
{
    begin(disk, parts, [=, this] {
        if (index + 1 < images.size())
            readFrom(index + 1, images, disk, parts);
        images[index]->facts();
    });
}

void FactsQueue::begin(uint64_t disk, const std::shared_ptr<Parts> &parts, std::function<void()> work)
{
    m_readers.addOperation(disk, [parts, work = std::move(work)](std::stop_token) {
        try {
            work();
        } catch (const std::exception &error) {
            qWarning("A command can't do all: %s", error.what());
        }
        if (!parts->endOne())
            return;
        onMainThread([parts] {
            if (parts->queue)
                parts->queue->doWhatIsReady();
        });
    });
}

void FactsQueue::updateBusy()
{
    if (m_patience.isActive() == isBusy())
        return;
    if (isBusy())
        m_patience.start();
    else
        m_patience.stop();
    Q_EMIT busyChanged(isBusy());
}

void FactsQueue::doWhatIsReady()
{
    while (isBusy() && m_waiting.front().parts->areDone()) {
        const auto work = std::move(m_waiting.front().work);
        m_waiting.pop_front();
        updateBusy();
        work();
    }
}

// Work for other disks would wait behind them for ever.
void FactsQueue::giveUpSilentDisks()
{
    std::map<uint64_t, bool> silent;
    const auto isOutOfReach = [&](const auto &image) {
        const auto [disk, isNew] = silent.try_emplace(diskOf(*image));
        if (isNew)
            disk->second = m_readers.isSilent(disk->first);
        return disk->second && !image->hasFacts();
    };
    std::erase_if(m_waiting, [&](const Waiting &waiting) {
        const ImageList &images = waiting.parts->images;
        if (std::ranges::none_of(images, isOutOfReach))
            return false;
        for (const auto &image : images)
            ImageNews::shared().reportSavingFailed(image->fsRef(), IVEditingObject::reasonOfSilence());
        return true;
    });
    updateBusy();
    doWhatIsReady();
}

void FactsQueue::finish(const std::function<void()> &waiting)
{
    while (isBusy()) {
        const bool isDone = m_waiting.front().parts->areDone(std::chrono::milliseconds(50));
        if (!isDone && waiting)
            waiting();
        giveUpSilentDisks();
    }
}
