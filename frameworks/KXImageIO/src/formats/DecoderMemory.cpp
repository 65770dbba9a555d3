/*
 * Limits how much memory decoders hold at once. The constructor waits until its bytes fit the
 * budget for its use, and the destructor gives them back and wakes those that wait. A mutex in
 * each budget guards the sum, the holders and the flag of the queue.
 */
#include "DecoderMemory.h"

#include <condition_variable>
#include <limits>
#include <mutex>
#include <set>
#include <stdexcept>

#include <unistd.h>

namespace KXImageIO {

struct DecoderMemory::Budget {
    bool waitForRoom(std::unique_lock<std::mutex> &lock, uint64_t bytes, const std::stop_token &stop)
    {
        // The others queue behind the one that waits for room: small ones would take it away from a large one
        // again and again.
        if (!changed.wait(lock, stop, [this] { return !someoneWaits; }))
            return false;
        someoneWaits = true;
        // An empty budget admits any size, otherwise a request above the limit would wait forever.
        const bool hasRoom =
            changed.wait(lock, stop, [this, bytes] { return used == 0 || used + bytes <= limit; });
        // Cleared after a stop too, or the others would stay queued.
        someoneWaits = false;
        changed.notify_all();
        return hasRoom;
    }

    const uint64_t limit;
    const uint64_t largest; // that may be there alone
    std::mutex mutex = {};
    std::condition_variable_any changed = {};
    uint64_t used = 0;
    bool someoneWaits = false;
    std::multiset<std::thread::id> holders = {};
};

// Indexed by Use. The second entry also refuses requests above a quarter of the physical memory.
DecoderMemory::Budget DecoderMemory::budgets[] = {
    {1 << 30, std::numeric_limits<uint64_t>::max()},
    {512 << 20, uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)) / 4},
};

DecoderMemory::DecoderMemory(uint64_t bytes, const std::stop_token &stop, Use use)
    : m_budget(budgets[use])
    , m_bytes(bytes)
{
    if (bytes > m_budget.largest)
        throw std::runtime_error("The file is too large to be read at once");
    std::unique_lock lock(m_budget.mutex);
    // A holder that already has memory isn't made to wait, since it could be waiting for its own
    // bytes.
    if (!m_budget.holders.contains(m_holder) && !m_budget.waitForRoom(lock, bytes, stop))
        throw std::runtime_error("The load was stopped");
    m_budget.used += bytes;
    m_budget.holders.insert(m_holder);
}

DecoderMemory::~DecoderMemory()
{
    {
        std::lock_guard lock(m_budget.mutex);
        m_budget.used -= m_bytes;
        // Erases one entry by its position; erasing by value would drop all entries of this
        // holder.
        m_budget.holders.erase(m_budget.holders.find(m_holder));
    }
    m_budget.changed.notify_all();
}

} // namespace KXImageIO
