#include "DecoderMemory.h"

#include <condition_variable>
#include <mutex>
#include <stdexcept>

namespace KXImageIO {

static constexpr uint64_t limit = 1 << 30;
static std::mutex mutex;
static std::condition_variable_any changed;
static uint64_t used = 0;
static bool someoneWaits = false;

static bool waitForRoom(std::unique_lock<std::mutex> &lock, uint64_t bytes, const std::stop_token &stop)
{
    // The others queue behind the one that waits for room: small pictures would take it away from a large one
    // again and again.
    if (!changed.wait(lock, stop, [] { return !someoneWaits; }))
        return false;
    someoneWaits = true;
    const bool hasRoom = changed.wait(lock, stop, [bytes] { return used == 0 || used + bytes <= limit; });
    someoneWaits = false;
    changed.notify_all();
    return hasRoom;
}

DecoderMemory::DecoderMemory(uint64_t bytes, const std::stop_token &stop)
    : m_bytes(bytes)
{
    std::unique_lock lock(mutex);
    if (!waitForRoom(lock, bytes, stop))
        throw std::runtime_error("The load was stopped");
    used += bytes;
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
