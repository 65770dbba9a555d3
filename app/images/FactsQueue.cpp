#include "FactsQueue.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <ranges>
#include <utility>

#include <QPointer>

namespace {

constexpr qsizetype readAtOnce = 4; // so many headers are read before anybody notices
constexpr std::chrono::seconds longestStandstill{1}; // of the windows, meanwhile

uint64_t diskOf(const IVImage &image)
{
    return image.fsRef().identity().device;
}

} // namespace

// What has to be read for one piece of work.
class FactsQueue::Reading {
public:
    explicit Reading(const ImageList &unread)
        : images(unread)
        , m_left(unread.size())
    {
        if (unread.isEmpty())
            m_end.set_value();
    }

    const ImageList images;

    // On a worker, for each image. True when it was the last one.
    bool read(const IVImage &image)
    {
        try {
            image.facts();
        } catch (const std::exception &error) {
            qWarning("%s can't be read: %s", image.path().c_str(), error.what());
        }
        if (--m_left > 0)
            return false;
        m_end.set_value();
        return true;
    }

    bool isDone(std::chrono::milliseconds limit = {}) const
    {
        return m_isDone.wait_for(limit) == std::future_status::ready;
    }

private:
    std::atomic<qsizetype> m_left;
    std::promise<void> m_end;
    const std::future<void> m_isDone = m_end.get_future();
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
    const auto reading = std::make_shared<Reading>(unread);
    read(reading);
    if (!isBusy() && unread.size() <= readAtOnce && reading->isDone(longestStandstill))
        return work();
    m_waiting.push_back({reading, std::move(work)});
    updateBusy();
}

void FactsQueue::read(const std::shared_ptr<Reading> &reading)
{
    for (const auto &image : std::views::reverse(reading->images)) { // the last one added is read first
        m_readers.addOperation(diskOf(*image), [reading, image, self = QPointer(this)](std::stop_token) {
            if (!reading->read(*image))
                return;
            onMainThread([self] {
                if (self)
                    self->doWhatIsReady();
            });
        });
    }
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
    while (isBusy() && m_waiting.front().reading->isDone()) {
        const auto work = std::move(m_waiting.front().work);
        m_waiting.pop_front();
        updateBusy();
        work();
    }
}

// Work for other disks would wait behind them for ever.
void FactsQueue::giveUpSilentDisks()
{
    const auto isOutOfReach = [this](const auto &image) {
        return m_readers.isSilent(diskOf(*image)) && !image->hasFacts();
    };
    std::erase_if(m_waiting, [&](const Waiting &waiting) {
        const ImageList &images = waiting.reading->images;
        if (std::ranges::none_of(images, isOutOfReach))
            return false;
        for (const auto &image : images)
            ImageNews::shared().reportSavingFailed(image->fsRef(), IVEditingObject::reasonOfSilence());
        return true;
    });
    updateBusy();
    doWhatIsReady();
}

void FactsQueue::finish()
{
    while (isBusy()) {
        m_waiting.front().reading->isDone(std::chrono::milliseconds(50));
        giveUpSilentDisks();
    }
}
