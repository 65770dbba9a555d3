#include "DiskQueues.h"

#include <atomic>

#include <QScopeGuard>

using namespace std::chrono_literals;

struct DiskQueues::Lane {
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point idle = Clock::time_point::max();

    std::atomic<Clock::time_point> busySince = idle;
    RAOperationQueue queue{1};
};

DiskQueues::DiskQueues(std::chrono::milliseconds patience)
    : m_patience(patience)
{
}

DiskQueues::~DiskQueues()
{
    cancelAllOperations();
    for (auto &[disk, lane] : m_lanes) {
        // Work that is merely long gets a moment to notice the stop.
        if (lane->queue.waitUntilDone(300ms) || waitUntilDone(disk))
            continue;
        lane->queue.setSuspended(true);
        static auto &leftBehind = *new std::vector<std::unique_ptr<Lane>>;
        leftBehind.push_back(std::move(lane));
    }
}

DiskQueues::Lane &DiskQueues::laneOf(uint64_t disk) const
{
    std::lock_guard lock(m_mutex);
    std::unique_ptr<Lane> &lane = m_lanes[disk];
    if (!lane)
        lane = std::make_unique<Lane>();
    return *lane;
}

std::vector<uint64_t> DiskQueues::disks() const
{
    std::lock_guard lock(m_mutex);
    std::vector<uint64_t> disks;
    for (const auto &[disk, lane] : m_lanes)
        disks.push_back(disk);
    return disks;
}

void DiskQueues::addOperation(uint64_t disk, RAOperationQueue::Work work)
{
    Lane &lane = laneOf(disk);
    lane.queue.addOperation([&lane, work = std::move(work)](const std::stop_token &stop) {
        lane.busySince = Lane::Clock::now();
        const QScopeGuard end([&lane] { lane.busySince = Lane::idle; });
        work(stop);
    });
}

void DiskQueues::cancelAllOperations()
{
    for (const uint64_t disk : disks())
        laneOf(disk).queue.cancelAllOperations();
}

bool DiskQueues::isSilent(uint64_t disk) const
{
    return laneOf(disk).busySince.load() < Lane::Clock::now() - m_patience;
}

bool DiskQueues::waitUntilDone(uint64_t disk)
{
    while (!isSilent(disk)) {
        if (laneOf(disk).queue.waitUntilDone(50ms))
            return true;
    }
    return false;
}

void DiskQueues::waitUntilDone()
{
    for (const uint64_t disk : disks())
        waitUntilDone(disk);
}
