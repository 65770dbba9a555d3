#include "DecoderMemory.h"

#include <condition_variable>
#include <mutex>

namespace KXImageIO {

static constexpr uint64_t limit = 1 << 30;
static std::mutex mutex;
static std::condition_variable_any changed;
static uint64_t used = 0;
static bool someoneWaits = false;

DecoderMemory::DecoderMemory(uint64_t bytes, const std::stop_token &stop)
{
    {
        std::unique_lock lock(mutex);
        // The others queue behind the one that waits for room: small pictures would take it away from a large
        // one again and again.
        if (!changed.wait(lock, stop, [] { return !someoneWaits; }))
            return;
        someoneWaits = true;
        if (changed.wait(lock, stop, [bytes] { return used == 0 || used + bytes <= limit; }))
            m_bytes = bytes;
        used += m_bytes;
        someoneWaits = false;
    }
    changed.notify_all();
}

DecoderMemory::~DecoderMemory()
{
    {
        std::lock_guard lock(mutex);
        used -= m_bytes;
    }
    changed.notify_all();
}

} // namespace KXImageIO
