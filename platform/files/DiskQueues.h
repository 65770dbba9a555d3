#pragma once

#include "RAOperationQueue.h"

#include <cstdint>
#include <map>
#include <memory>

// A worker for each disk, so that one that stops answering holds up no other. A disk is named by the device
// of its files. Each piece of work should be about one file: its end shows that the disk answers. Safe to use
// from any thread.
class DiskQueues {
public:
    // A disk is silent when one piece of work has taken so long.
    explicit DiskQueues(std::chrono::milliseconds patience);
    // Drops what waits and stops what runs. Work on a silent disk is left behind: once it is asked to stop,
    // it must not touch its owner.
    ~DiskQueues();

    void addOperation(uint64_t disk, RAOperationQueue::Work work); // what was added last runs first
    void cancelAllOperations();

    bool isSilent(uint64_t disk) const;
    bool waitUntilDone(uint64_t disk); // false when it is silent
    void waitUntilDone(); // for all that aren't

private:
    struct Lane;
    Lane &laneOf(uint64_t disk) const;
    std::vector<uint64_t> disks() const;

    const std::chrono::milliseconds m_patience;
    mutable std::mutex m_mutex;
    mutable std::map<uint64_t, std::unique_ptr<Lane>> m_lanes;
};
