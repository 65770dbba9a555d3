#pragma once

#include "DiskQueues.h"

// Lets all processors do the same for many files, such as reading them. Safe to use from any worker.
class FileCrew {
public:
    explicit FileCrew(DiskQueues::Manners manners = DiskQueues::Manners::Usual);

    // The files are known by their numbers, from 0; the disks are theirs. Returns after about that time with
    // the numbers of those that are done by then, in order. It waits longer for a first one, so a disk that
    // doesn't answer holds up no other. What it holds is left behind: see DiskQueues.
    using Work = std::function<void(size_t file)>;
    std::vector<size_t> work(const std::vector<uint64_t> &disks, Work work, std::chrono::milliseconds time,
        const std::stop_token &stop);

private:
    DiskQueues m_queues;
};
